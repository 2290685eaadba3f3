import { SearchIcon } from 'lucide-react';
import { classNames } from './classNames';
import { VZInput, type VZInputProps } from './VZInput';
import './Search.css';

/** A search box, named by its placeholder unless it is given a name. */
export function Search({ className, ...props }: Omit<VZInputProps, 'prefix'>) {
  return (
    <VZInput
      type="search"
      aria-label={props.placeholder}
      className={classNames('vz-search-box', className)}
      prefix={<SearchIcon size={16} />}
      {...props}
    />
  );
}
