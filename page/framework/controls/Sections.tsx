import type { Key, ReactNode } from 'react';
import type { Row, SectionRecord } from '../registry/sectionManager';
import './Sections.css';

/** Draws a settings panel from section records, in the order given. */
export function Sections({ sections }: { sections?: readonly SectionRecord[] }) {
  return (
    <div className="vz-sections">
      {sections?.map(({ title, rows, subtitle }, sectionIndex) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the records are made anew for each drawing and have no id
        <div key={sectionIndex} className="vz-section">
          {title && <div className="vz-section-title">{title}</div>}
          {rows?.map((row, rowIndex) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell that needs an identity brings its own key
            <div key={rowIndex} className="vz-section-row" {...trackAttributes(row)}>
              {drawCell(row)}
            </div>
          ))}
          {subtitle && <div className="vz-section-subtitle">{subtitle}</div>}
        </div>
      ))}
    </div>
  );
}

function drawCell({ cell: Cell, properties }: Row): ReactNode {
  const { key, ...props }: { key?: Key } = properties ?? {};
  return <Cell key={key} {...props} />;
}

/** What the click collector of usage analytics reads. */
function trackAttributes({ trackEvent, trackProps = {} }: Row): Record<string, string> {
  if (!trackEvent) return {};
  const props = Object.entries(trackProps).filter(([, value]) => value !== undefined);
  return {
    'data-track': trackEvent,
    ...Object.fromEntries(props.map(([name, value]) => [`data-track-${name}`, String(value)])),
  };
}
