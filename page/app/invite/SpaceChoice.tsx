import { useRef, useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { SpaceCreate } from '@/spaces/create/SpaceCreate';
import { useCanCreateSpace } from '@/spaces/useCanCreateSpace';
import { Sign } from './JoinCard';

interface SpaceChoiceProps {
  joinLabel: string;
  onJoin: () => void;
  onCreated: (spaceId: string) => void;
}

/** The two ways to a first space: an invite code and, where the service allows it, a space of one's own. */
export function SpaceChoice({ joinLabel, onJoin, onCreated }: SpaceChoiceProps) {
  const canCreate = useCanCreateSpace();
  return (
    <>
      <VZButton variant="primary" size="lg" icon={<Sign>📩</Sign>} onClick={onJoin}>
        {joinLabel}
      </VZButton>
      {canCreate && <CreateSpaceButton onCreated={onCreated} />}
    </>
  );
}

/** The new space is entered only when its invite link has been closed: entering takes the dialog away. */
function CreateSpaceButton({ onCreated }: Pick<SpaceChoiceProps, 'onCreated'>) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const created = useRef('');

  function close() {
    setOpen(false);
    if (created.current) onCreated(created.current);
  }

  return (
    <>
      <VZButton size="lg" icon={<Sign>✨</Sign>} onClick={() => setOpen(true)}>
        {t('app.spaceGate.createTeam')}
      </VZButton>
      <SpaceCreate
        visible={open}
        onClose={close}
        onSuccess={(spaceId) => {
          created.current = spaceId;
        }}
      />
    </>
  );
}
