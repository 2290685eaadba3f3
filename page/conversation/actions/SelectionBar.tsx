/*
 * Draws the buttons of multi-select mode, which forward the checked messages one by one or merged,
 * delete them, or leave the mode. It holds no state: each button passes the vm to a function from
 * the selection module. On mounting it also moves the focus into the message list.
 */
import { Forward, Layers, Trash2, X } from 'lucide-react';
import { useEffect } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { deleteChecked, endSelection, forwardChecked } from './selection';
import './actions.css';

/** Takes the composer's place in multi-select mode. */
export function SelectionBar({ vm }: { vm: ConversationVM }) {
  const { t } = useI18n();

  // Neither the message nor the composer can keep the focus in this mode.
  useEffect(() => {
    const list = document.getElementById(vm.messageContainerId);
    // The first checked box in document order gets the focus, or the list itself if none is
    // checked, provided it is focusable. Without preventScroll the browser could scroll the
    // messages away from where the user was reading. As the effect depends on vm alone, checking
    // further boxes doesn't move the focus.
    (list?.querySelector<HTMLElement>('[role=checkbox][aria-checked=true]') ?? list)?.focus({ preventScroll: true });
  }, [vm]);

  return (
    <div className="vz-selection-bar">
      <VZButton
        variant="ghost"
        icon={<Forward />}
        data-testid="multiselect-forward-btn"
        onClick={() => forwardChecked(vm, 'individual')}
      >
        {t('base.conversation.multiplePanel.forwardOneByOne')}
      </VZButton>
      <VZButton
        variant="ghost"
        icon={<Layers />}
        data-testid="multiselect-mergeforward-btn"
        onClick={() => forwardChecked(vm, 'merge')}
      >
        {t('base.conversation.multiplePanel.mergeForward')}
      </VZButton>
      <VZButton
        variant="ghost"
        danger
        icon={<Trash2 />}
        data-testid="multiselect-delete-btn"
        onClick={() => deleteChecked(vm)}
      >
        {t('base.conversation.multiplePanel.delete')}
      </VZButton>
      <IconButton
        icon={<X />}
        label={t('base.conversation.multiplePanel.cancelSelection')}
        onClick={() => endSelection(vm)}
      />
    </div>
  );
}
