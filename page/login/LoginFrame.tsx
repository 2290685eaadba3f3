import { Bot } from 'lucide-react';
import type { ReactNode } from 'react';
import { Logo } from '@/framework/controls/Logo';
import { withAppName } from './appName';
import { LoginLanguageSwitcher } from './LoginLanguageSwitcher';
import { loginT } from './texts/loginT';
import './LoginFrame.css';
import './loginContent.css';

interface LoginFrameProps {
  /** Lies over the whole panel and takes all input. */
  cover?: ReactNode;
  children: ReactNode;
}

/** The brand column and the panel, around signing in and around linking an account. */
export function LoginFrame({ cover, children }: LoginFrameProps) {
  return (
    <main className="vz-login">
      <BrandColumn />
      <section className="vz-login__panel">
        {cover && <div className="vz-login__cover">{cover}</div>}
        <div className="vz-login__sheet" inert={Boolean(cover)}>
          <header className="vz-login__bar">
            <span className="vz-login__hint">{withAppName('login.breadcrumb')}</span>
            <LoginLanguageSwitcher />
          </header>
          <div className="vz-login__content">{children}</div>
          <MakerFooter />
        </div>
      </section>
    </main>
  );
}

function BrandColumn() {
  return (
    <section className="vz-login__brand">
      <div className="vz-login__name">
        <Logo />
        {loginT('welcome.productName')}
      </div>
      <div className="vz-login__pitch">
        <p className="vz-login__headline">{loginT('welcome.headline')}</p>
        <p className="vz-login__subline">{loginT('welcome.subline')}</p>
        <div className="vz-login__talk" aria-hidden>
          <BotLine text={loginT('welcome.chat1')} />
          <p className="vz-login__bubble vz-login__bubble--own">{loginT('welcome.chat2')}</p>
          <BotLine text={loginT('welcome.chat3')} />
        </div>
      </div>
    </section>
  );
}

function BotLine({ text }: { text: string }) {
  return (
    <div className="vz-login__bot-line">
      <span className="vz-login__bot">
        <Bot size={16} />
      </span>
      <span className="vz-login__hint">{loginT('welcome.botName')}</span>
      <p className="vz-login__bubble">{text}</p>
    </div>
  );
}

function MakerFooter() {
  const site = URL.parse(import.meta.env.BUILD_MAKER_URL ?? '');
  if (!site) return null;
  return (
    <footer className="vz-login__hint vz-login__centered">
      {loginT('login.designedBy')}{' '}
      <a href={site.href} target="_blank" rel="noopener noreferrer">
        {site.hostname}
      </a>
    </footer>
  );
}
