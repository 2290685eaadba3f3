/*
 * Draws a download's progress as a ring with a text in it. One derived value, the percentage or
 * undefined, decides the class, the announced value, the arc and both texts, so they cannot
 * disagree.
 */
import { useId } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { useI18n } from '@/framework/text/I18nProvider';

const BYTES_PER_MB = 1024 * 1024;
/**
 * With pathLength 100 the dash lengths count in percent, whatever the radius is.
 */
const CIRCLE = { cx: 90, cy: 90, r: 64, pathLength: 100 };
/** The share of the circle that goes round while the size is unknown. */
const SPINNING_ARC = 25;

/** `progress` is a percentage, and negative while the size is unknown. */
export function UpdateProgressCircle({ progress, bytes }: { progress: number; bytes: number }) {
  const { t } = useI18n();
  // The id is unique to each instance, because url(#...) looks it up in the whole document.
  const gradientId = `vz-update-progress-gradient-${useId()}`;
  const label = t('base.navRail.settingsPanel.updatingTitle');
  // For example 42.4 becomes 42 and the dash offset 58; -1 becomes undefined, which also omits
  // aria-valuenow.
  const percent = progress < 0 ? undefined : Math.min(100, Math.round(progress));

  return (
    <div
      className={classNames('vz-update-circle', percent === undefined && 'vz-update-circle--indeterminate')}
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
    >
      <svg viewBox="0 0 180 180" aria-hidden="true">
        <linearGradient id={gradientId}>
          <stop offset="0" stopColor="color-mix(in srgb, var(--vz-color-theme) 55%, var(--vz-bg-elevated))" />
          <stop offset="1" stopColor="var(--vz-color-theme)" />
        </linearGradient>
        <circle {...CIRCLE} stroke="var(--vz-bg-pressed)" />
        <circle
          {...CIRCLE}
          stroke={`url(#${gradientId})`}
          strokeDasharray={100}
          strokeDashoffset={100 - (percent ?? SPINNING_ARC)}
        />
      </svg>
      <b>{percent === undefined ? '...' : `${percent}%`}</b>
      <span>{(percent === undefined && formatDownloadedBytes(bytes)) || label}</span>
    </div>
  );
}

function formatDownloadedBytes(bytes: number): string {
  // 1572864 bytes give "1.5 MB"; for zero the empty text makes the caller fall back to the label.
  return bytes > 0 ? `${(bytes / BYTES_PER_MB).toFixed(1)} MB` : '';
}
