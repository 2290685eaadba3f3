/*
 * Rates the password through evaluatePasswordStrength and draws the result as bars, a level and
 * one hint. The rating is computed while rendering, so the bars fit the text at once, and an
 * effect then hands it to onChange.
 */
import { useEffect, useEffectEvent, useMemo } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { useI18n } from '@/framework/text/I18nProvider';
import { loginT } from '../texts/loginT';
import { evaluatePasswordStrength, type PasswordStrength } from './passwordStrength';
import './PasswordStrengthIndicator.css';

/**
 * The numbers line up with the scores 0 to 4. A bar fills when its number is at most the score, so
 * score 0 still fills one bar and score 2 fills three.
 */
const BARS = [0, 1, 2, 3, 4];

interface PasswordStrengthIndicatorProps {
  password: string;
  onChange?(strength: PasswordStrength): void;
}

export default function PasswordStrengthIndicator({ password, onChange }: PasswordStrengthIndicatorProps) {
  const { locale } = useI18n();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rating holds texts of the locale
  const strength = useMemo(() => evaluatePasswordStrength(password), [password, locale]);
  // Calls the newest onChange without making it a dependency, so a parent that passes a new
  // function on each render causes no repeated reports.
  const report = useEffectEvent((rating: PasswordStrength) => onChange?.(rating));
  useEffect(() => void report(strength), [strength]);

  // Must stay below the hooks, which have to run in every render. An empty password therefore
  // still reports its rating of score 0.
  if (!password) return null;
  return (
    <div className={`vz-strength vz-strength--${strength.score}`}>
      <div className="vz-strength__bars">
        {BARS.map((bar) => (
          <span
            key={bar}
            className={classNames('vz-strength__bar', bar <= strength.score && 'vz-strength__bar--filled')}
          />
        ))}
      </div>
      <p className="vz-strength__level" role="status">
        {loginT('password.label')} {strength.label}
      </p>
      <p className="vz-strength__hint">{strength.feedback[0]}</p>
    </div>
  );
}
