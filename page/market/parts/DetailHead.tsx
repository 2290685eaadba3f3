import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { Tag } from '@/framework/controls/Tag';
import './DetailHead.css';

interface DetailHeadProps {
  icon: ReactNode;
  title: string;
  /** Beside the title: the category, the version. An empty one isn't drawn. */
  tags: readonly string[];
  /** Under it: whose it is, and how old. */
  line?: ReactNode;
  /** At the end, beside the dialog's own close button. */
  actions?: ReactNode;
}

/** The head of an asset's dialog. */
export function DetailHead({ icon, title, tags, line, actions }: DetailHeadProps) {
  return (
    <header className="vz-detail-head">
      {icon}
      <div className="vz-detail-head__names">
        <div className="vz-detail-head__title">
          <h2 title={title}>{title}</h2>
          {tags.filter(Boolean).map((tag) => (
            <Tag key={tag}>
              <CutText>{tag}</CutText>
            </Tag>
          ))}
        </div>
        {line && <div className="vz-detail-head__line">{line}</div>}
      </div>
      {actions}
    </header>
  );
}
