/*
 * Draws the join dialog purely from the state and callbacks it is given and keeps no state itself.
 * The step decides between the code entry, whose action sits in the modal's footer, and the
 * preview, which brings its own buttons. User actions go out through the callbacks, and the
 * outcome comes back as new props.
 */
import { Field } from '@/framework/controls/Field';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { isSpaceFull, type SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { SpaceAvatar } from '../rows/SpaceAvatar';
import '../forms.css';
import './JoinSpaceModal.css';

/**
 * `inviteInfo` is expected whenever `step` is 'confirm'; without it the dialog body stays empty.
 */
export interface JoinFlow {
  step: 'input' | 'confirm';
  code: string;
  inviteInfo?: SpaceInviteInfo;
  verifyLoading: boolean;
  joinLoading: boolean;
  onCodeChange: (text: string) => void;
  onVerify: () => void;
  onJoin: () => void;
  onBack: () => void;
  onCancel: () => void;
}

export function JoinSpaceModal({ visible, ...flow }: JoinFlow & { visible: boolean }) {
  const { t } = useI18n();
  const entering = flow.step === 'input';
  const footer = { onOk: flow.onVerify, okText: t('base.joinSpace.next'), isOkLoading: flow.verifyLoading };
  // Only a running join blocks closing. During a look-up the dialog can still be closed, because
  // nothing has been changed yet.
  return (
    <VZModal
      visible={visible}
      title={t('base.joinSpace.title')}
      options={{ closable: !flow.joinLoading }}
      footerConfig={entering ? footer : undefined}
      onCancel={flow.onCancel}
    >
      {entering ? <CodeEntry flow={flow} /> : flow.inviteInfo && <SpacePreview info={flow.inviteInfo} flow={flow} />}
    </VZModal>
  );
}

function CodeEntry({ flow }: { flow: JoinFlow }) {
  const { t } = useI18n();
  return (
    <div className="vz-space-form">
      <p className="vz-space-form__lead">{t('base.joinSpace.description')}</p>
      <Field label={t('base.joinSpace.inviteCode')} hint={t('base.joinSpace.hint')}>
        <VZInput
          size="lg"
          autoFocus
          autoComplete="off"
          spellCheck={false}
          placeholder={t('base.joinSpace.placeholder')}
          value={flow.code}
          onChange={flow.onCodeChange}
          onEnterPress={flow.onVerify}
        />
      </Field>
    </div>
  );
}

function SpacePreview({ info, flow }: { info: SpaceInviteInfo; flow: JoinFlow }) {
  const { t } = useI18n();
  // Judged from the figures of the look-up. The space may fill up afterwards, so a join can still
  // be refused as full.
  const full = isSpaceFull(info);
  // A `max_users` of 0 means that no limit is shown: 12 members with a maximum of 50 use the text
  // with both numbers, 12 with 0 the text with the count alone.
  const values = { count: info.member_count, max: info.max_users };
  // A disabled button cannot take the focus, so in a full space it goes to the button that leads
  // back. That one is locked during a join, to keep the preview in place until the outcome is
  // known.
  return (
    <div className="vz-join-preview">
      <span aria-hidden>
        <SpaceAvatar name={info.space_name} size="lg" />
      </span>
      <h3 className="vz-join-preview__name">{info.space_name}</h3>
      <p className="vz-join-preview__meta">
        {t(info.max_users > 0 ? 'base.joinSpace.memberCountWithLimit' : 'base.joinSpace.memberCount', { values })}
      </p>
      <VZButton
        variant="primary"
        size="lg"
        block
        autoFocus={!full}
        disabled={full}
        loading={flow.joinLoading}
        onClick={flow.onJoin}
      >
        {t(full ? 'base.joinSpace.full' : 'base.joinSpace.confirm')}
      </VZButton>
      <VZButton
        className="vz-join-preview__back"
        variant="ghost"
        autoFocus={full}
        disabled={flow.joinLoading}
        onClick={flow.onBack}
      >
        {t('base.joinSpace.reenter')}
      </VZButton>
    </div>
  );
}
