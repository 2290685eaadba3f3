/*
 * Renders a label and a value behind a dot, and `status` affects nothing but the dot's class. The
 * parts derive their test ids from the one given: "disk" yields "disk-dot", "disk-label" and
 * "disk-value", so items shown together need different ids.
 */
import { classNames } from '@/framework/controls/classNames';
import './ClawHealthCheckItem.css';

interface ClawHealthCheckItemProps {
  status: 'success' | 'warning' | 'error';
  label: string;
  value: string;
  className?: string;
  'data-testid'?: string;
}

/** One health check of an agent's host. */
export function ClawHealthCheckItem({
  status,
  label,
  value,
  className,
  'data-testid': testid = 'claw-health-check-item',
}: ClawHealthCheckItemProps) {
  return (
    <div className={classNames('vz-health-chip', className)} data-testid={testid}>
      <span className={`vz-health-chip__dot vz-health-chip__dot--${status}`} data-testid={`${testid}-dot`} />
      <span className="vz-health-chip__label" data-testid={`${testid}-label`}>
        {label}
      </span>{' '}
      <span className="vz-health-chip__value" data-testid={`${testid}-value`}>
        {value}
      </span>
    </div>
  );
}
