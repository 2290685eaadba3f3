import { type ReactNode, useEffect, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { lateCode } from '@/framework/late/lateCode';
import { t } from '@/framework/text/i18n';
import { refreshOwnProfile } from './refreshOwnProfile';

const mePanel = lateCode(() => import('../me/MeInfoModal').then((m) => m.MeInfoModal));

/** The Me panel behind the user's avatar. Its script is fetched ahead, so that it opens without a network too. */
export function useMePanel(): { panel: ReactNode; open(): Promise<void> } {
  const [panel, setPanel] = useState<ReactNode>();
  useEffect(() => mePanel.fetchAhead(), []);

  async function open() {
    const complain = beginDeed('base.errorBoundary.title');
    try {
      const [MeInfoModal] = await Promise.all([mePanel.load(), refreshOwnProfile()]);
      setPanel(<MeInfoModal onClose={() => setPanel(undefined)} />);
    } catch {
      complain(t('base.errorBoundary.title', { values: { module: t('base.meInfo.title') } }));
    }
  }

  return { panel, open };
}
