import { useIsOnline } from '@/framework/rest/useIsOnline';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type VoiceControlHost, VoiceControlVM } from './VoiceControlVM';

/** A control's dictation, for as long as the control is drawn. */
export function useVoiceInput(host: VoiceControlHost): VoiceControlVM {
  const latestHost = useLatest(host);
  useIsOnline();
  return useViewModel(() => new VoiceControlVM(latestHost));
}
