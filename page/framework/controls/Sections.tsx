import type { Key, ReactNode } from 'react';
import type { Row, SectionRecord } from '../registry/sectionManager';
import './Sections.css';

/** Draws a settings panel from section records, in the order given. */
export function Sections({ sections }: { sections?: readonly SectionRecord[] }) {
  return (
    <div className="vz-sections">
      {sections?.map(({ key, title, rows, subtitle }, sectionIndex) => (
        <div key={key ?? sectionIndex} className="vz-section">
          {title && <div className="vz-section-title">{title}</div>}
          {rows?.map((row, rowIndex) => (
            <div key={keyOf(row) ?? rowIndex} className="vz-section-row" {...trackAttributes(row)}>
              {drawCell(row)}
            </div>
          ))}
          {subtitle && <div className="vz-section-subtitle">{subtitle}</div>}
        </div>
      ))}
    </div>
  );
}

/** A cell that holds state brings a key, and so keeps its state when rows above it come and go. */
function keyOf({ properties = {} }: Row): Key | undefined {
  return (properties as { key?: Key }).key;
}

function drawCell({ cell: Cell, properties }: Row): ReactNode {
  const { key: _key, ...props }: { key?: Key } = properties ?? {};
  return <Cell {...props} />;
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
