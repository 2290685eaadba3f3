/*
 * Renders the binding flow around a single BindVM, whose state decides what stands below the
 * heading. The page builds the VM from the captured query and passes it down; the forms call its
 * methods, and the state they lead to picks the next step to draw. A fatal state leaves only a
 * dead end, while the loaded identity stays above the steps until success.
 */
import { Spinner } from '@/framework/controls/Spinner';
import { leavesPage } from '@/framework/format/security';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { DeadEnd } from '../DeadEnd';
import { LoginFrame } from '../LoginFrame';
import { PaneHeading } from '../panes/PaneHeading';
import { loginT } from '../texts/loginT';
import { ChooseMethod, OtpStep, PasswordStep } from './BindSteps';
import { BindVM } from './BindVM';
import type { BindInfo } from './bindInfo';
import './BindPage.css';

/** Where a single sign-on ends when its identity belongs to no account yet. */
export default function BindPage({ initialSearch }: { initialSearch: string }) {
  // Every text below follows the locale through this one subscription.
  useI18n();
  const vm = useViewModel(() => new BindVM(initialSearch));
  // The fatal state also gets the general subtitle here, but the heading below drops it.
  const subtitle = loginT(vm.state === 'success' ? 'bind.success' : 'bind.subtitle');
  return (
    <LoginFrame>
      <div className="vz-login__stack">
        <PaneHeading title={loginT('bind.title')} subtitle={vm.state === 'fatal' ? undefined : subtitle} />
        <Body vm={vm} />
      </div>
    </LoginFrame>
  );
}

function Body({ vm }: { vm: BindVM }) {
  const { state, info } = vm;
  if (state === 'fatal') return <DeadEnd text={vm.error} onBack={() => vm.backToLogin()} />;
  // Two waits without a title: the info is still loading, or the link has succeeded and the window
  // is about to move on. The VM sets `info` before it leaves the loading state for a step, so the
  // steps below can rely on it.
  if (state === 'success' || !info) return <Waiting />;
  return (
    <>
      <IdentityBlock info={info} />
      {state === 'choose_method' && <ChooseMethod vm={vm} info={info} />}
      {state === 'verify_password' && <PasswordStep vm={vm} />}
      {state === 'verify_otp' && <OtpStep vm={vm} info={info} />}
      {state === 'confirming' && <Waiting title={loginT('bind.validating')} />}
      {state === 'creating' ? <Waiting title={loginT('bind.creatingAccount')} /> : <HelpFooter info={info} />}
    </>
  );
}

function IdentityBlock({ info }: { info: BindInfo }) {
  // The dash is filled in before the filter runs, so the name's row stays while an empty email or
  // a missing phone loses its row. With all three empty, one row with the dash remains.
  const rows = [
    [loginT('bind.identity.sso'), info.name || '—'],
    [loginT('bind.identity.email'), info.masked_email],
    [loginT('bind.identity.phone'), info.masked_phone],
  ].filter(([, value]) => value);
  return (
    <dl className="vz-bind__identity">
      {rows.map(([label, value]) => (
        <div key={label} className="vz-bind__fact">
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

function Waiting({ title }: { title?: string }) {
  return (
    <div className="vz-login__waiting" role="status">
      <Spinner size="lg" />
      {title && <strong>{title}</strong>}
      {title && <p className="vz-login__hint">{loginT('bind.loaderSub')}</p>}
    </div>
  );
}

function HelpFooter({ info: { support_contact: contact } }: { info: BindInfo }) {
  // Without a contact this is a bare `mailto:`, which the check of `contact` below keeps out of
  // the page.
  const href = `mailto:${contact}`;
  return (
    <p className="vz-login__hint vz-login__centered">
      {loginT(contact ? 'bind.footerContact' : 'bind.footerContactAdmin')}{' '}
      {contact && leavesPage(href) ? <a href={href}>{contact}</a> : contact}
    </p>
  );
}
