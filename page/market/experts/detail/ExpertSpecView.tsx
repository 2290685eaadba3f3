import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId, useMemo, useState } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { lateView } from '@/framework/late/lateView';
import { useI18n } from '@/framework/text/I18nProvider';
import { redactMcpConfig } from '../../redaction';
import type { ExpertSkill, ExpertSpec } from '../records';

// It brings the Markdown and the code that unpacks archives.
const ExpertSkillBrowser = lateView(() =>
  import('../skillBrowser/ExpertSkillBrowser').then((code) => code.ExpertSkillBrowser),
);

/** What an expert, or a member of a squad, works with. A part that is empty isn't drawn. */
export function ExpertSpecView({ spec: { instruction, mcpConfig, skills } }: { spec: ExpertSpec }) {
  const { t } = useI18n();
  const shownConfig = useMemo(() => redactMcpConfig(mcpConfig), [mcpConfig]);
  return (
    <>
      {instruction && (
        <Section title={t('mcp.expert.instructionTitle')}>
          <p className="vz-expert-detail__instruction">{instruction}</p>
        </Section>
      )}
      {mcpConfig && (
        <Section title={t('mcp.expert.mcpTitle')}>
          <pre className="vz-expert-detail__config">{shownConfig ?? t('mcp.expert.mcpUnavailable')}</pre>
        </Section>
      )}
      {skills.length > 0 && (
        <Section title={t('mcp.expert.skillsTitle')}>
          <Skills skills={skills} />
        </Section>
      )}
    </>
  );
}

interface SectionProps {
  title: string;
  /** Beside the title. */
  note?: ReactNode;
  children: ReactNode;
}

export function Section({ title, note, children }: SectionProps) {
  return (
    <section aria-label={title}>
      <h3>
        {title}
        {note && <span className="vz-expert-detail__note">{note}</span>}
      </h3>
      {children}
    </section>
  );
}

/** One at a time can be opened. The name of a skill without any file is all that there is of it. */
function Skills({ skills }: { skills: readonly ExpertSkill[] }) {
  const [openPlace, setOpenPlace] = useState<number>();
  return (
    <ul className="vz-expert-detail__rows">
      {skills.map((skill, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order, and may name a skill twice
        <li key={place}>
          {skill.hasContent || skill.canDownload ? (
            <SkillRow
              skill={skill}
              open={place === openPlace}
              onToggle={(open) => setOpenPlace(open ? place : undefined)}
            />
          ) : (
            <Tag>{skill.name}</Tag>
          )}
        </li>
      ))}
    </ul>
  );
}

interface SkillRowProps {
  skill: ExpertSkill;
  open: boolean;
  onToggle(open: boolean): void;
}

function SkillRow({ skill, open, onToggle }: SkillRowProps) {
  const files = useId();
  return (
    <>
      <button
        type="button"
        className="vz-expert-detail__row"
        aria-expanded={open}
        aria-controls={open ? files : undefined}
        onClick={() => onToggle(!open)}
      >
        <span className="vz-expert-detail__name">{skill.name}</span>
        <ChevronRight size={16} aria-hidden />
      </button>
      {open && (
        <div id={files} className="vz-expert-detail__files">
          <ExpertSkillBrowser skill={skill} />
        </div>
      )}
    </>
  );
}
