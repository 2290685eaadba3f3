/**
 * Draws a pane's title, and a subtitle where there is one.
 */
export function PaneHeading({ title, subtitle }: { title: string; subtitle?: string }) {
  return (
    <header>
      <h1 className="vz-login__title">{title}</h1>
      {subtitle && <p className="vz-login__subtitle">{subtitle}</p>}
    </header>
  );
}
