import { type ReactNode, useEffect, useState } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { summaryWorkbenchAvailability, type WorkbenchAvailability } from './protocol/availability';

type Enabled = Extract<WorkbenchAvailability, { enabled: true }>;

interface SummaryWorkbenchEntryProps {
  spaceId: string;
  renderNew(availability: Enabled): ReactNode;
  /** For a space without the workbench. */
  renderLegacy(): ReactNode;
  renderPending?(): ReactNode;
  /** Asks again after an outage, for a page that isn't itself the workbench or what stands in its place. */
  renews?: boolean;
  availability?: typeof summaryWorkbenchAvailability;
}

/** Chooses between the workbench and the older pages, once for each space: an open one never turns into the other. */
export function SummaryWorkbenchEntry(props: SummaryWorkbenchEntryProps) {
  return <Choice key={props.spaceId} {...props} />;
}

function Choice({
  spaceId,
  renderNew,
  renderLegacy,
  renderPending,
  renews = false,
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

  const mayAppear = renews && decision?.enabled === false;
  useEffect(() => {
    if (!mayAppear) return;
    let isThere = true;
    const stop = subscribeBus('vz:outdated', () => {
      void availability.renew(spaceId).then((value) => isThere && setDecision(value));
    });
    return () => {
      isThere = false;
      stop();
    };
  }, [mayAppear, spaceId, availability]);

  if (!decision) return renderPending?.();
  return decision.enabled ? renderNew(decision) : renderLegacy();
}
