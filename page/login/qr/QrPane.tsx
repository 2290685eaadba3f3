/*
 * Shows the code that a phone scans to sign in, with the three steps explained below it. QrLogin
 * holds the whole state of the code; the card only mirrors it and calls back for one thing, a
 * restart once the code no longer renews itself.
 */
import { ChevronRight, CircleCheck, RotateCw, ScanLine, Smartphone } from 'lucide-react';
import { QRCodeSVG } from 'qrcode.react';
import { Fragment } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Spinner } from '@/framework/controls/Spinner';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { withAppName } from '../appName';
import type { LoginVM } from '../LoginVM';
import { LoginType } from '../loginTypes';
import { ModeLink } from '../panes/ModeLink';
import { PaneHeading } from '../panes/PaneHeading';
import { loginT } from '../texts/loginT';
import type { QrLogin } from './qrLogin';
import './QrPane.css';

/**
 * Each id is part of two text keys: "scan" leads to qr.scanStepTitle and qr.scanStepDesc. A new
 * step therefore needs both texts, and "as const" keeps the ids literal so that the keys can be
 * type-checked.
 */
const STEPS = [
  { id: 'app', Icon: Smartphone },
  { id: 'scan', Icon: ScanLine },
  { id: 'confirm', Icon: CircleCheck },
] as const;

export default function QrPane({ vm }: { vm: LoginVM }) {
  // The arrow stands before every step but the first, so three steps get two arrows.
  return (
    <div className="vz-login__stack vz-login__centered">
      <PaneHeading title={loginT('qr.title')} subtitle={loginT('qr.subtitle')} />
      <CodeCard qr={vm.qr} />
      <p>{withAppName('qr.tip')}</p>
      <div className="vz-qr-login__steps">
        {STEPS.map(({ id, Icon }, index) => (
          <Fragment key={id}>
            {index > 0 && <ChevronRight size={16} />}
            <div className="vz-qr-login__step">
              <Icon size={16} />
              <strong>{loginT(`qr.${id}StepTitle`)}</strong>
              <span className="vz-login__hint">{withAppName(`qr.${id}StepDesc`)}</span>
            </div>
          </Fragment>
        ))}
      </div>
      <ModeLink vm={vm} to={LoginType.phone} text="qr.accountPassword" />
    </div>
  );
}

/** Light in either theme: many phones cannot read a light code on a dark ground. */
function CodeCard({ qr }: { qr: QrLogin }) {
  // The spinner and the code exclude each other, and an empty code draws nothing. The two veils
  // depend on their own conditions: one shows whose phone has scanned the code, the other is a
  // button that asks for a new code.
  return (
    <div className="vz-qr-login__card" data-theme="light" aria-busy={qr.qrcodeLoading}>
      {qr.qrcodeLoading && <Spinner size="lg" />}
      {!qr.qrcodeLoading && qr.qrcode && (
        <QRCodeSVG value={qr.qrcode} size={176} fgColor={ZERuv.config.themeColor} aria-label={loginT('qr.title')} />
      )}
      {qr.showAvatar() && (
        <div className="vz-qr-login__veil" role="status">
          <VZAvatar src={ZERuv.shared.avatarUser(qr.uid)} size={56} />
          {loginT('qr.confirmStepDesc')}
        </div>
      )}
      {!qr.autoRefresh && (
        <button type="button" className="vz-qr-login__veil" onClick={() => qr.reStartAdvance()}>
          <RotateCw size={24} />
          {loginT('qr.expired')}
        </button>
      )}
    </div>
  );
}
