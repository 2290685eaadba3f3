/*
 * Shows one skill in a dialog: a head drawn from its record, and a body with its description, its
 * tags and two tabs. A SkillDetailVM made at the opening holds what is loaded, and tab choices go
 * back to it through showTab. The dialog itself asks for a reload only when refreshKey changes.
 * The body waits for the record to load, whereas the head shows a record as soon as there is one
 * and keeps it through a reload. Editing and deleting are left to the callers, who are handed the
 * loaded record.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { Tabs } from '@/framework/controls/Tabs';
import { Tag } from '@/framework/controls/Tag';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { DetailHead } from '../../parts/DetailHead';
import { PlacedTooltip, placeTag } from '../../parts/PlacedTooltip';
import { PluginIcon } from '../../parts/PluginIcon';
import { PublisherLine } from '../../parts/PublisherLine';
import type { Skill, SkillCategory } from '../../records/skills';
import { formatFullDateTime, formatRecentOrDate } from '../../rules/formats';
import { publisherOf, publisherText } from '../publisher';
import { SkillDetailVM } from './SkillDetailVM';
import { SkillIntroduction } from './SkillIntroduction';
import { SkillVersions } from './SkillVersions';
import './SkillDetailModal.css';

interface SkillDetailModalProps {
  skillId: string;
  /** They name the skill's category. */
  categories: readonly SkillCategory[];
  /** A change loads everything again. */
  refreshKey?: number;
  /** Both are offered to the skill's owner only. */
  onEdit?: (skill: Skill) => void;
  onDelete?: (skill: Skill) => void;
  onClose(): void;
}

/** One skill in full. Mount it for one opening, which counts as a view of the skill. */
export function SkillDetailModal({ skillId, refreshKey = 0, onClose, ...props }: SkillDetailModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new SkillDetailVM(skillId));
  // The key that the view model's own first load covers. Starting the ref at the current value
  // makes the first run of the effect return at once; otherwise the opening would load twice, from
  // didMount and from here. A later change from 0 to 1 passes the check, is noted, and loads once.
  const loadedKey = useRef(refreshKey);
  useEffect(() => {
    if (loadedKey.current === refreshKey) return;
    loadedKey.current = refreshKey;
    vm.load();
  }, [vm, refreshKey]);

  const { skill } = vm;
  // An empty displayName falls back to the name as well, which ?? would not do. The general title
  // serves until a record has come, and stays if none does.
  const title = skill ? skill.displayName || skill.name : t('skillMarket.detail.title');
  return (
    <VZModal
      visible
      size="lg"
      ariaLabel={title}
      header={<Header title={title} skill={skill} {...props} />}
      className="vz-skill-detail"
      onCancel={onClose}
    >
      <Body vm={vm} />
    </VZModal>
  );
}

type HeaderProps = Pick<SkillDetailModalProps, 'categories' | 'onEdit' | 'onDelete'> & { title: string; skill?: Skill };

function Header({ title, skill, categories, onEdit, onDelete }: HeaderProps) {
  const { t } = useI18n();
  if (!skill) return <h2 className="vz-modal-title">{title}</h2>;
  const { name, version, updatedAt } = skill;
  const category = categories.find(({ id }) => id === skill.categoryId);
  // Decides only whether the buttons are offered. Each of them also needs its callback, so an
  // owner sees no pencil where onEdit is left out.
  const isOwner = skill.ownerId === ZERuv.loginInfo.uid;
  const publisher = publisherOf(skill);
  const values = { name };
  // A dot stands only before a part that has something to show, so a publisher without a text or a
  // missing date leaves no separator hanging.
  const line = (
    <>
      <span className="vz-skill-detail__name" title={name}>
        {name}
      </span>
      {publisherText(publisher) && <span aria-hidden>·</span>}
      <PublisherLine {...publisher} />
      {updatedAt && <span aria-hidden>·</span>}
      {updatedAt && (
        <span title={formatFullDateTime(updatedAt)}>
          {t('skillMarket.detail.updatedAt', { values: { time: formatRecentOrDate(updatedAt) } })}
        </span>
      )}
    </>
  );
  const actions = isOwner && (
    <>
      {onEdit && (
        <IconButton
          icon={<Pencil />}
          label={t('skillMarket.card.editAriaLabel', { values })}
          tooltip={false}
          title={t('skillMarket.common.edit')}
          onClick={() => onEdit(skill)}
        />
      )}
      {onDelete && (
        <IconButton
          danger
          icon={<Trash2 />}
          label={t('skillMarket.card.deleteAriaLabel', { values })}
          tooltip={false}
          title={t('skillMarket.common.delete')}
          onClick={() => onDelete(skill)}
        />
      )}
    </>
  );
  return (
    <DetailHead
      icon={<PluginIcon icon={skill.iconUrl} name={name} size={48} />}
      title={title}
      tags={[category?.name ?? '', version && `v${version}`]}
      line={line}
      actions={actions}
    />
  );
}

function Body({ vm }: { vm: SkillDetailVM }) {
  const { t } = useI18n();
  const { skill, tab } = vm;
  // The order of these checks counts. During a reload the earlier record is still in vm.skill, so
  // loading has to be asked first, and after a failed reload the error has to win over that
  // record.
  if (vm.isLoading) return <p role="status">{t('skillMarket.common.loading')}</p>;
  if (vm.error || !skill) return <p role="alert">{vm.error}</p>;
  return (
    <div className="vz-skill-detail__body">
      {skill.description && <p className="vz-skill-detail__description">{skill.description}</p>}
      {skill.tags.length > 0 && <DetailTags tags={skill.tags} />}
      <Tabs
        ariaLabel={t('skillMarket.detail.title')}
        tabs={[
          { value: 'intro', label: t('skillMarket.detail.tabIntro') },
          { value: 'versions', label: t('skillMarket.detail.tabVersions') },
        ]}
        value={tab}
        onSelect={vm.showTab}
      />
      {tab === 'intro' ? <SkillIntroduction skill={skill} vm={vm} /> : <SkillVersions vm={vm} />}
    </div>
  );
}

/** Cut where they are long, and whole in a tooltip, for the keyboard too. */
function DetailTags({ tags }: { tags: readonly string[] }) {
  const { t } = useI18n();
  // One tooltip serves all the tags. The state holds the tag that is pointed at or focused, which
  // is both the anchor and, by its textContent, the source of the words: the element contains the
  // whole tag even where less of it can be seen.
  const [shown, setShown] = useState<HTMLElement>();
  const show = ({ currentTarget }: { currentTarget: HTMLElement }) => setShown(currentTarget);
  const hide = () => setShown(undefined);
  return (
    <ul className="vz-skill-detail__tags" aria-label={t('skillMarket.filter.tags')}>
      {tags.map((tag) => (
        <li key={tag}>
          <Tag tabIndex={0} onPointerEnter={show} onPointerLeave={hide} onFocus={show} onBlur={hide}>
            <span className="vz-mcp-card__tag">{tag}</span>
          </Tag>
        </li>
      ))}
      {shown && (
        <PlacedTooltip anchor={shown} place={placeTag}>
          {shown.textContent}
        </PlacedTooltip>
      )}
    </ul>
  );
}
