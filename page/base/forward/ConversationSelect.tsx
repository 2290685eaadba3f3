import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ForwardVM, type PickerOptions } from './ForwardVM';
import { RemoteForwardSurface } from './remote/RemoteForwardSurface';
import type { ForwardSurfacePort } from './remote/surfacePort';
import { ForwardPicker } from './view/ForwardPicker';

/** One opening of the picker. The options are read once. */
export function ConversationSelect({ options, port }: { options: PickerOptions; port?: ForwardSurfacePort }) {
  const vm = useViewModel(() => new ForwardVM(options));
  // A remote surface stays whatever the page shows.
  useUnfinishedWork({ name: 'base.leaving.form', isUnfinished: () => !port && vm.isUnfinished });
  const { state } = vm;
  return port ? <RemoteForwardSurface port={port} state={state} /> : <ForwardPicker state={state} />;
}
