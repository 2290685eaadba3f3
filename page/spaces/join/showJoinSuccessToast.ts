import { toast } from '@/framework/controls/toast';
import { type TextKey, t } from '@/framework/text/i18n';

export interface JoinSuccess {
  /** What was joined: the space itself, or something in it. */
  entityName: string;
  spaceName: string;
  /** It lies in another space than the current one. */
  crossSpace: boolean;
  onSwitch?: () => void;
  /** Seconds. */
  duration?: number;
  kind?: 'space' | 'group';
}

/** Confirms a join that happened outside the dialog, through an invite link. */
export function showJoinSuccessToast({ entityName, spaceName, crossSpace, onSwitch, duration, kind }: JoinSuccess) {
  const joinedSpace = kind !== 'group' && spaceName !== '' && entityName === spaceName;
  const otherText: TextKey =
    kind === 'group' || crossSpace ? 'base.joinSuccessToast.groupJoined' : 'base.joinSuccessToast.joined';
  const text = t(joinedSpace ? 'base.joinSuccessToast.spaceJoined' : otherText, { values: { name: entityName } });

  if (!crossSpace) {
    toast.success(text, { duration: duration ?? 3 });
    return;
  }
  toast.info(text, {
    duration: duration ?? 5,
    description: joinedSpace ? undefined : t('base.joinSuccessToast.locatedInSpace', { values: { name: spaceName } }),
    action: onSwitch && { label: t('base.joinSuccessToast.switch'), onClick: onSwitch },
  });
}
