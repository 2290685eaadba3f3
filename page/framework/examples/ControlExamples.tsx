/*
 * Lays out the sample sections under a header that switches theme and language, so that each
 * control can be looked at in every combination. The theme is held here and written to the body,
 * while the language goes to the I18n provider.
 */
import { useEffect, useState } from 'react';
import { Logo } from '../controls/Logo';
import { Segments } from '../controls/Segments';
import { useI18n } from '../text/I18nProvider';
import { FloatingExamples } from './FloatingExamples';
import { FormExamples } from './FormExamples';
import { ListExamples } from './ListExamples';
import { PanelExamples } from './PanelExamples';
import { useSay } from './Sample';
import { StatusExamples } from './StatusExamples';
import './ControlExamples.css';

/**
 * Each language is named in itself, so these labels stay the same whichever is chosen.
 */
const LOCALES = [
  { value: 'zh-CN', label: '中文' },
  { value: 'en-US', label: 'English' },
] as const;

/** Every control on one page, for the development build only. */
export default function ControlExamples() {
  const { locale, setLocale } = useI18n();
  const say = useSay();
  // Starts from what the body already has, so that opening the page doesn't change the theme. The
  // effect has no cleanup, and the choice therefore outlasts the page.
  const [theme, setTheme] = useState(document.body.dataset.theme ?? 'light');
  const themes = [
    { value: 'light', label: say('浅色', 'Light') },
    { value: 'dark', label: say('深色', 'Dark') },
  ];

  useEffect(() => {
    document.body.dataset.theme = theme;
  }, [theme]);

  return (
    <div className="vz-examples">
      <header className="vz-examples__header">
        <Logo />
        <h1>{say('组件', 'Controls')}</h1>
        <Segments ariaLabel={say('主题', 'Theme')} options={themes} value={theme} onChange={setTheme} />
        <Segments
          ariaLabel={say('语言', 'Language')}
          options={LOCALES}
          value={locale}
          onChange={(next) => setLocale(next)}
        />
      </header>
      <main className="vz-examples__samples">
        <FormExamples />
        <ListExamples />
        <FloatingExamples />
        <StatusExamples />
        <PanelExamples />
      </main>
    </div>
  );
}
