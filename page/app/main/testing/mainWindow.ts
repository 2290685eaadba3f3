import { onTestFinished } from 'vitest';
import type { BusEvents } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ProviderListener } from '@/framework/viewModel/providerListener';
import { registerAgentMailboxSwitchGuard } from '@/mail/workspaceSwitch';

/** Mounts the view model for the length of the test. */
export function mounted<ViewModel extends ProviderListener>(viewModel: ViewModel): ViewModel {
  viewModel.didMount();
  onTestFinished(() => viewModel.didUnMount());
  return viewModel;
}

/** Holds every switch, as an unsaved mail does. Answers the continuations, which fill up as switches are asked for. */
export function holdSwitches(): (() => void)[] {
  const held: (() => void)[] = [];
  const remove = registerAgentMailboxSwitchGuard((proceed) => {
    held.push(proceed);
    return false;
  });
  onTestFinished(remove);
  return held;
}

export function recordEvents<Name extends keyof BusEvents>(name: Name): BusEvents[Name][] {
  const payloads: BusEvents[Name][] = [];
  ZERuv.mittBus.on(name, (payload) => payloads.push(payload));
  return payloads;
}
