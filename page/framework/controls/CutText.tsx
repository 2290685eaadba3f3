import { useState } from 'react';
import { classNames } from './classNames';
import { Tooltip } from './Tooltip';
import './CutText.css';

/** One line that is cut at its end. A tooltip shows it whole, but only when it is cut. */
export function CutText({ className, children: text }: { className?: string; children: string }) {
  const [cut, setCut] = useState(false);
  return (
    <Tooltip content={cut && text}>
      <span
        className={classNames('vz-cut-text', className)}
        onPointerEnter={({ currentTarget }) => setCut(currentTarget.scrollWidth > currentTarget.clientWidth)}
      >
        {text}
      </span>
    </Tooltip>
  );
}
