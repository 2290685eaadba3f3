/**
 * Draws a fixed rocket picture, hidden from assistive technology. The rocket's parts are drawn
 * upright and turned together by 45 degrees about the centre at 80, 80, so a part added to that
 * group must be drawn upright too.
 */
export function UpdateRocketIllustration() {
  return (
    <svg className="vz-update-rocket" width="160" height="160" viewBox="0 0 160 160" aria-hidden="true">
      <circle className="vz-update-rocket__ground" cx="80" cy="80" r="68" />
      <path className="vz-update-rocket__trail" d="M42 52v8m-4-4h8M118 100v8m-4-4h8M66 34h.01M130 76h.01M92 128h.01" />
      <g transform="rotate(45 80 80)">
        <path className="vz-update-rocket__trail" d="M80 114v20M69 114v10M91 114v10" />
        <path className="vz-update-rocket__part" d="M64 78 50 96v12l18-8ZM96 78l14 18v12l-18-8Z" />
        <path className="vz-update-rocket__hull" d="M80 28c17 14 22 42 14 76H66c-8-34-3-62 14-76Z" />
        <circle className="vz-update-rocket__part" cx="80" cy="64" r="7" />
      </g>
    </svg>
  );
}
