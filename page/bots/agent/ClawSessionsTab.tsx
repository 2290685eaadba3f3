/*
 * Lists the sessions found in an agent card, each as a native details element that opens and
 * closes without any React state. sessionsOf first turns the raw card into ordered views, so the
 * rows only lay out prepared values and put a dash where a fact is empty.
 */
import { ChevronDown, Smile } from 'lucide-react';
import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ProgressBar } from '@/framework/controls/ProgressBar';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import type { JsonObject } from '@/imClient/frames';
import { amountOf } from '@/messages/payload';
import { formatDateTime, MISSING, type SessionView, sessionsOf } from './agentRules';

interface Bot {
  botId: string;
  botName: string;
}

/**
 * Everything except the card is gathered in bot and spread onto each row, so a property added to
 * Bot reaches the rows without a change here.
 */
export function ClawSessionsTab({ card, ...bot }: Bot & { card: JsonObject }) {
  const { t } = useI18n();
  const sessions = sessionsOf(card);
  // Both counts are fields of the card and are not taken from the list, so they need not agree
  // with the number of rows below.
  const values = { running: amountOf(card.session_running_count), total: amountOf(card.session_total) };
  return (
    <div className="vz-claw__page">
      <p className="vz-claw__note">{t('base.claw.sessionCount', { values })}</p>
      {sessions.length === 0 && <EmptyState icon={<Smile />} title={t('base.claw.noActiveSessions')} />}
      <div>
        {sessions.map((session) => (
          <ClawSessionItem key={session.sessionId} session={session} {...bot} />
        ))}
      </div>
    </div>
  );
}

function ClawSessionItem({ session, botId, botName }: Bot & { session: SessionView }) {
  const { t } = useI18n();
  // The badge is undefined for a status without an entry in SESSION_BADGES, and then no status tag
  // is drawn. The percentage may exceed 100: the bar is capped at 100, while context.text keeps
  // the real figure.
  const { badge, context } = session;
  const contextLabel = t('base.claw.session.contextWindow');
  return (
    <details className="vz-claw-session">
      <summary className="vz-claw-session__head">
        {badge && <Tag tone={badge.tone}>{badge.text}</Tag>}
        <Tag>{session.channel}</Tag>
        <CutText>{session.party}</CutText>
        <ChevronDown size={16} />
      </summary>
      <dl className="vz-claw__facts vz-claw-session__body">
        <Fact label="Session Key">{session.key}</Fact>
        <Fact label="Bot">
          {botName} <code className="vz-claw-session__id">(@{botId})</code>
        </Fact>
        <Fact label={t('base.claw.session.model')}>{session.model}</Fact>
        <Fact label={t('base.claw.session.lastActiveAt')}>{formatDateTime(session.lastActiveAt)}</Fact>
        <Fact label="SESSION ID">{session.sessionId}</Fact>
        <Fact label={contextLabel}>
          <div
            className={classNames('vz-claw-session__context', context.isNearlyFull && 'vz-claw-session__context--full')}
          >
            <ProgressBar label={contextLabel} percent={Math.min(context.percent, 100)} />
            {context.text}
          </div>
        </Fact>
      </dl>
    </details>
  );
}

/**
 * The dash replaces any falsy child, so a bare number 0 would vanish too and has to be passed as
 * text.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children || MISSING}</dd>
    </div>
  );
}
