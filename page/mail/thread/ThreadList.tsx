/*
 * Lists the mails of a thread, oldest first, behind a button that shows how many there are.
 * threadSummary decides what is listed, and nothing is drawn when it leaves nothing. The entries
 * are mounted only while the list is expanded, and it starts closed. ThreadList settles whether an
 * entry is a draft or the bot's, and ThreadEntry draws it.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { isDraftMessage } from '../drafts';
import { formatMessageDate } from '../format';
import type { MailMessage } from '../gateway/records';
import { MessageBody } from './MessageCard';
import { threadSummary } from './threadSummary';

interface ThreadListProps {
  /** The mail that is open comes first. */
  messages: readonly MailMessage[];
  /** The folder that it was opened from. */
  folderRole?: string;
  /** Mails from here are the bot's. */
  mailboxAddress: string;
}

/**
 * The folder role counts for the open mail alone. That mail is found by identity, which works
 * because threadSummary sorts a copy of the array but keeps its objects.
 */
export function ThreadList({ messages, folderRole, mailboxAddress }: ThreadListProps) {
  const { t } = useI18n();
  const [expanded, setExpanded] = useState(false);
  const listed = threadSummary(messages);
  // This has to follow the hooks: an empty list can fill once the thread arrives, and React needs
  // the same hooks on each render.
  if (listed.length === 0) return null;
  return (
    <section className="vz-mail-thread">
      <button
        type="button"
        className="vz-mail-thread__toggle"
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
      >
        <ChevronRight size={16} />
        {t('mail.reader.threadCount', { values: { count: listed.length } })}
      </button>
      {expanded && (
        <ol>
          {listed.map((message) => (
            <ThreadEntry
              key={message.id}
              message={message}
              isDraft={isDraftMessage(message, message === messages[0] ? folderRole : undefined)}
              isBot={isSameAddress(message.from, mailboxAddress)}
            />
          ))}
        </ol>
      )}
    </section>
  );
}

function ThreadEntry({ message, isDraft, isBot }: { message: MailMessage; isDraft: boolean; isBot: boolean }) {
  const { t, locale } = useI18n();
  const { originalFrom, from, to, receivedAt } = message;
  return (
    <li className="vz-mail-thread__entry">
      <div className="vz-mail-thread__head">
        <b>{originalFrom || from || t('mail.unknownSender')}</b> {isBot && <Tag>{t('mail.reader.bot')}</Tag>}{' '}
        {isDraft && <Tag>{t('mail.reader.draft')}</Tag>}
        <time>{formatMessageDate(receivedAt, locale)}</time>
      </div>
      <div className="vz-mail-thread__to">{`${t('mail.reader.to')} ${to.join(', ')}`}</div>
      <MessageBody message={message} />
    </li>
  );
}

/**
 * Case and outer spaces don't count. Two blank addresses are not the same, or a mail without a
 * sender could pass for the bot's.
 */
function isSameAddress(one: string, other: string): boolean {
  const [first, second] = [one, other].map((address) => address?.trim().toLowerCase());
  return Boolean(first) && first === second;
}
