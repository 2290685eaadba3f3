import './SortButtons.css';

interface SortButtonsProps<Value extends string> {
  ariaLabel: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  /** Not called for the order that holds already. */
  onChange(value: Value): void;
  testid?: string;
}

/** The orders of a market's list. */
export function SortButtons<Value extends string>({
  ariaLabel,
  options,
  value,
  onChange,
  testid,
}: SortButtonsProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no set of form fields
    <div role="group" aria-label={ariaLabel} className="vz-sorts">
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="vz-sorts__option"
          data-testid={testid}
          aria-pressed={option.value === value}
          onClick={() => option.value !== value && onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
