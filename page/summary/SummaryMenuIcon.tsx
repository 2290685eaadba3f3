/** A robot's head between two bars. */
export function SummaryMenuIcon() {
  return (
    <svg
      width={20}
      height={20}
      viewBox="0 0 20 20"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.6}
      strokeLinecap="round"
      aria-hidden="true"
    >
      <path d="M10 5V2.5M1.5 10v3M18.5 10v3" />
      <rect x="4" y="5" width="12" height="12" rx="3.5" />
      <g fill="currentColor" stroke="none">
        <circle cx="7.8" cy="11" r="1.2" />
        <circle cx="12.2" cy="11" r="1.2" />
      </g>
    </svg>
  );
}
