/*
 * Helpers for view model tests: one mounts a view model and unmounts it when the test ends, the
 * other collects the payloads of a bus event.
 */
import { onTestFinished } from 'vitest';
import type { BusEvents } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ProviderListener } from '@/framework/viewModel/providerListener';

/** Mounts the view model for the length of the test. */
export function mounted<ViewModel extends ProviderListener>(viewModel: ViewModel): ViewModel {
  viewModel.didMount();
  onTestFinished(() => viewModel.didUnMount());
  return viewModel;
}

export function recordEvents<Name extends keyof BusEvents>(name: Name): BusEvents[Name][] {
  // The caller holds this same array, so later events show up in it.
  const payloads: BusEvents[Name][] = [];
  ZERuv.mittBus.on(name, (payload) => payloads.push(payload));
  return payloads;
}
