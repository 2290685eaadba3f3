import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ForwardVM, type PickerOptions } from './ForwardVM';
import { RemoteForwardSurface } from './remote/RemoteForwardSurface';
import type { ForwardSurfacePort } from './remote/surfacePort';
import { ForwardPicker } from './view/ForwardPicker';

/** One opening of the picker. The options are read once. */
export function ConversationSelect({ options, port }: { options: PickerOptions; port?: ForwardSurfacePort }) {
  const { state } = useViewModel(() => new ForwardVM(options));
  return port ? <RemoteForwardSurface port={port} state={state} /> : <ForwardPicker state={state} />;
}
