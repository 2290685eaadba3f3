/*
 * Checks that a memoised view and an `I18nText` both show the new locale after `setLocale`, under
 * a provider and under a plain `Fragment`.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { Fragment, memo } from 'react';
import { expect, it } from 'vitest';
import { I18nProvider, I18nText, useI18n } from './I18nProvider';

/**
 * It takes no props, so `memo` keeps a render of its parent from refreshing it, and only what
 * `useI18n` subscribes to can.
 */
const Switch = memo(() => {
  const { t, format, setLocale } = useI18n();
  return (
    <button type="button" onClick={() => setLocale('zh-CN')}>
      {t('base.common.ok')} {format.relativeTime(-1)}
    </button>
  );
});

it.each([
  ['with', I18nProvider],
  ['without', Fragment],
])('views follow a change of locale %s a provider', async (_name, wrapper) => {
  render(
    <p>
      <Switch />
      <I18nText k="base.me.shortNo" values={{ appName: 'Zuno' }} />
    </p>,
    { wrapper },
  );
  await userEvent.click(screen.getByRole('button', { name: 'OK yesterday' }));
  expect(screen.getByRole('paragraph')).toHaveTextContent('确定 昨天Zuno号');
});
