/*
 * Shows the picker for one set of options, either in a dialog of its own or through the port of an
 * embedding host. The picker's code is imported late, and `forwardPickerCode` gives others a hold
 * on that import.
 */
import { useState } from 'react';
import { VZModal } from '@/framework/controls/VZModal';
import { lateView } from '@/framework/late/lateView';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PickerOptions } from './ForwardVM';
import { getForwardSurfacePort } from './remote/surfacePort';

const DIALOG_SIZE = { width: 625, height: 560 };

const ConversationSelect = lateView(() => import('./ConversationSelect').then((m) => m.ConversationSelect));

export const forwardPickerCode = ConversationSelect.code;

/** The picker in a dialog, unless an embedding host draws it. */
export function ForwardPickerPresentation({ options }: { options: PickerOptions }) {
  const { t } = useI18n();
  // React calls the function once, on mounting. A port that changed later would move the picker in
  // the tree, and mounting it anew would lose the choice.
  const [port] = useState(getForwardSurfacePort);
  if (port) return <ConversationSelect options={options} port={port} />;
  return (
    <VZModal
      visible
      title={options.title || t('base.forwardModal.title')}
      style={DIALOG_SIZE}
      bodyStyle={{ padding: 0 }}
      options={{ mask: false, maskClosable: false }}
      onCancel={options.onCancel}
    >
      <ConversationSelect options={options} />
    </VZModal>
  );
}
