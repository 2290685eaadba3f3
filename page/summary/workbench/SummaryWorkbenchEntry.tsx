import { type ReactNode, useEffect, useState } from 'react';
import { summaryWorkbenchAvailability, type WorkbenchAvailability } from './protocol/availability';

type Enabled = Extract<WorkbenchAvailability, { enabled: true }>;

interface SummaryWorkbenchEntryProps {
  spaceId: string;
  renderNew(availability: Enabled): ReactNode;
  /** For a space without the workbench. */
  renderLegacy(): ReactNode;
  renderPending?(): ReactNode;
  availability?: typeof summaryWorkbenchAvailability;
}

/** Chooses between the workbench and the older pages, once for each space: an open page never turns into the other. */
export function SummaryWorkbenchEntry(props: SummaryWorkbenchEntryProps) {
  return <Choice key={props.spaceId} {...props} />;
}

function Choice({
  spaceId,
  renderNew,
  renderLegacy,
  renderPending,
  availability = summaryWorkbenchAvailability,
}: SummaryWorkbenchEntryProps) {
  const [decision, setDecision] = useState(() => availability.peek(spaceId));

  useEffect(() => {
    if (decision) return;
    let isThere = true;
    void availability.resolve(spaceId).then((value) => isThere && setDecision(value));
    return () => {
      isThere = false;
    };
  }, [decision, spaceId, availability]);

  if (!decision) return renderPending?.();
  return decision.enabled ? renderNew(decision) : renderLegacy();
}
