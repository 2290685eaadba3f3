/*
 * Draws a shared document as a card: a head with icon, title, owner and the viewer's access, and
 * below it a miniature or a placeholder. The card's own fields give the head, while the answer of
 * useDocumentPreview gives access and miniature. Its status picks one entry of LOOKS, from which
 * tag, placeholder and the state of the opener follow, so these can't contradict each other.
 * Opening and copying pass on only the document's id.
 */
import { CodeXml, Copy, FileText, Info, Lock, Presentation, Sheet, TriangleAlert } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardHead, CardIcon, CardOpener, MessageCard } from '../cards/MessageCard';
import type { CellProps } from '../contracts';
import { MessageBase } from '../frame/MessageBase';
import { copyDocumentLink, openDocument } from './documentLinks';
import type { DocumentShareCardContent } from './documentShareCardContent';
import { PreviewContent } from './PreviewContent';
import { useDocumentPreview } from './useDocumentPreview';
import './documents.css';

/**
 * The elements are made once and shared by all cards, which works because React elements don't
 * change. Each kind that decodeJSON lets through needs an entry here.
 */
const KIND_ICONS = {
  doc: <CardIcon icon={FileText} tone="info" />,
  board: <CardIcon icon={Presentation} tone="caution" />,
  sheet: <CardIcon icon={Sheet} tone="success" />,
  html: <CardIcon icon={CodeXml} />,
};

/** For each answer: the viewer's access, its tone, and what stands in for a missing preview. */
const LOOKS = {
  loading: { access: 'checking', tone: undefined, placeholder: 'checking', Icon: Info },
  ready: { access: 'reader', tone: 'success', placeholder: 'empty', Icon: Info },
  empty: { access: 'reader', tone: 'success', placeholder: 'empty', Icon: Info },
  denied: { access: 'no_access', tone: 'warning', placeholder: 'no_access', Icon: Lock },
  unavailable: { access: 'unavailable', tone: 'error', placeholder: 'unavailable', Icon: TriangleAlert },
  error: { access: 'error', tone: 'error', placeholder: 'error', Icon: TriangleAlert },
} as const;

export function DocumentShareCardCell({ message, context }: CellProps) {
  const { t } = useI18n();
  // The cast checks nothing at run time, so this cell has to be used for messages with this
  // content only.
  const content = message.content as DocumentShareCardContent;
  const { docId, kind, ownerName } = content;
  // The title also labels the card and its opener for screen readers, so it may not be blank. The
  // substitute is the word for a doc, whatever the kind.
  const title = content.title.trim() || t('base.docShareCard.kind.doc');
  const result = useDocumentPreview(content);
  // Without a result the card looks as it does while loading. Access and placeholder are also
  // parts of translation keys: "denied" leads to "base.docShareCard.permission.no_access", so a
  // new value needs its texts.
  const { access, tone, placeholder, Icon } = LOOKS[result?.status ?? 'loading'];

  // A preview takes precedence over the placeholder, whatever the status. The placeholders for
  // checking and empty have a title but no description.
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard wide aria-label={title}>
        <CardHead
          icon={KIND_ICONS[kind]}
          title={
            // Also without access: the document's own page is where one asks for it.
            <CardOpener
              aria-label={`${t('base.docShareCard.open')} ${title}`}
              disabled={access === 'unavailable'}
              onClick={() => openDocument(docId)}
            >
              <CutText className="vz-document-title">{title}</CutText>
            </CardOpener>
          }
          note={ownerName && t('base.docShareCard.createdBy', { values: { name: ownerName } })}
        >
          <Tag tone={tone}>{t(`base.docShareCard.permission.${access}`)}</Tag>
          <IconButton icon={<Copy />} label={t('base.docShareCard.copy')} onClick={() => copyDocumentLink(docId)} />
        </CardHead>
        <div className="vz-document-preview">
          {result?.preview ? (
            <PreviewContent preview={result.preview} />
          ) : (
            <span className="vz-document-preview__placeholder">
              <Icon size={20} />
              <strong>{t(`base.docShareCard.placeholder.${placeholder}.title`)}</strong>
              {placeholder !== 'checking' && placeholder !== 'empty' && (
                <span>{t(`base.docShareCard.placeholder.${placeholder}.desc`)}</span>
              )}
            </span>
          )}
        </div>
      </MessageCard>
    </MessageBase>
  );
}
