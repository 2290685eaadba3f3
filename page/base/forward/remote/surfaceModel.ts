/*
 * Reduces the picker's state to data that a session can compare as text and send. Callbacks are
 * left behind, avatars are resolved through `avatarOf`, and the bot preview becomes a list with an
 * entry for each person, empty if they own no bots.
 */
import type { ForwardItem } from '@/im/services/overlayHost';
import { isPersonTarget } from '../forwardItems';
import type { GrantState, PickerState } from '../pickerState';

export interface Appearance {
  locale: 'en-US' | 'zh-CN';
  theme: 'light' | 'dark';
}

/**
 * Derived from the function, so a field added to its result becomes part of the type.
 */
export type SurfaceModel = ReturnType<typeof toForwardSurfaceModel>;

/** The picker's state as plain data. */
export function toForwardSurfaceModel(
  state: PickerState,
  appearance: Appearance,
  avatarOf: (item: ForwardItem) => string | undefined,
) {
  const { title, inputValue, activeTab, loading, loadError, botPreview, grant } = state;
  const serialize = (item: ForwardItem) => ({ ...item, avatarURL: avatarOf(item) });
  return {
    ...appearance,
    title,
    items: state.items.map(serialize),
    allItems: state.allItems.map(serialize),
    selectedIDs: [...state.selectedIDs],
    inputValue,
    activeTab,
    loading,
    loadError,
    botPreview:
      botPreview &&
      state.allItems.filter(isPersonTarget).map(({ channelID: uid }) => ({ uid, bots: botPreview.get(uid) ?? [] })),
    grant: grant && serializeGrant(grant),
  };
}

/**
 * Picks fields by name because the grant and its review also carry callbacks, which structured
 * cloning would refuse.
 */
function serializeGrant({ canGrant, disabledReason, enabled, role, targetMemberCount, bots: review }: GrantState) {
  const bots = review && {
    ready: review.ready,
    error: review.error,
    peopleCount: review.peopleCount,
    botCount: review.botCount,
    groups: review.groups,
  };
  return { canGrant, disabledReason, enabled, role, targetMemberCount, bots };
}
