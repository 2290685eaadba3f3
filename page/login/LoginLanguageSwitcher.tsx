import { useRef } from 'react';
import { Segments } from '@/framework/controls/Segments';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Locale } from '@/framework/text/locale';
import { loginT } from './texts/loginT';

const getNextLocale = (locale: Locale): Locale => (locale === 'zh-CN' ? 'en-US' : 'zh-CN');

export function LoginLanguageSwitcher() {
  const { locale, setLocale, t } = useI18n();
  const box = useRef<HTMLDivElement>(null);
  const byPointer = useRef(false);
  const title = t(`base.navRail.language.switchTo${getNextLocale(locale) === 'en-US' ? 'English' : 'Chinese'}`);

  function choose(chosen: Locale) {
    setLocale(chosen);
    // After a click the next arrow key must not switch the language back.
    if (byPointer.current) requestAnimationFrame(() => box.current?.querySelector<HTMLElement>(':focus')?.blur());
  }

  return (
    <div
      ref={box}
      title={title}
      onPointerDownCapture={() => {
        byPointer.current = true;
      }}
      onKeyDownCapture={() => {
        byPointer.current = false;
      }}
    >
      <Segments
        ariaLabel={title}
        value={locale}
        onChange={choose}
        options={[
          { value: 'zh-CN', label: <span lang="zh-CN">{loginT('login.languageShortZh')}</span> },
          { value: 'en-US', label: <span lang="en">{loginT('login.languageShortEn')}</span> },
        ]}
      />
    </div>
  );
}
