import { type ReactNode, useState } from 'react';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { refreshOwnProfile } from './refreshOwnProfile';

/** The Me panel behind the user's avatar. Its script and the fresh profile come side by side, then it shows. */
export function useMePanel(): { panel: ReactNode; open(): Promise<void> } {
  const [panel, setPanel] = useState<ReactNode>();

  async function open() {
    try {
      const [{ MeInfoModal }] = await Promise.all([import('../me/MeInfoModal'), refreshOwnProfile()]);
      setPanel(<MeInfoModal onClose={() => setPanel(undefined)} />);
    } catch {
      toast.error(t('base.errorBoundary.title', { values: { module: t('base.meInfo.title') } }));
    }
  }

  return { panel, open };
}
