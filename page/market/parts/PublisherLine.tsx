import { Bot, ShieldCheck, UserRound } from 'lucide-react';

/** Who stands behind an asset. */
export interface Publisher {
  /** The platform's own mark, which stands alone. */
  official?: string;
  /** A bot that published for somebody. */
  bot?: string;
  person?: string;
}

/** Draws nothing when nobody is named. */
export function PublisherLine({ official, bot, person }: Publisher) {
  if (!official && !bot && !person) return null;
  return (
    <div className="vz-publisher">
      {official ? (
        <>
          <ShieldCheck aria-hidden />
          <span className="vz-publisher__name">{official}</span>
        </>
      ) : (
        <>
          {bot && <Bot aria-hidden />}
          {bot && <PublisherName name={bot} />}
          {bot && person && <span aria-hidden>·</span>}
          {person && <UserRound aria-hidden />}
          {person && <PublisherName name={person} />}
        </>
      )}
    </div>
  );
}

function PublisherName({ name }: { name: string }) {
  return (
    <span className="vz-publisher__name" title={name}>
      {name}
    </span>
  );
}
