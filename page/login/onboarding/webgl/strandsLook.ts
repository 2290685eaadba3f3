/** The shader's loop and its array have these sizes. */
const MAX_STRANDS = 12;
const MAX_COLORS = 8;

export interface StrandsLook {
  /** Written as "#rrggbb". An empty list gives a rainbow. */
  colors: readonly string[];
  count: number;
  speed: number;
  amplitude: number;
  waviness: number;
  thickness: number;
  glow: number;
  /** How quickly the band thins towards its ends. */
  taper: number;
  /** How far the strands are out of step. */
  spread: number;
  hueShift: number;
  intensity: number;
  saturation: number;
  opacity: number;
  scale: number;
}

/** The colours and counts as the shader takes them. */
export function strandUniforms({ colors, count }: Pick<StrandsLook, 'colors' | 'count'>) {
  return {
    palette: buildPalette(colors),
    colorCount: Math.min(colors.length, MAX_COLORS),
    strandCount: Math.min(Math.max(Math.round(count), 1), MAX_STRANDS),
  };
}

/** Always fills the shader's array: missing places repeat the last colour. */
function buildPalette(colors: readonly string[]): number[][] {
  return Array.from({ length: MAX_COLORS }, (_, index) => {
    const color = colors[index] ?? colors.at(-1) ?? '#ffffff';
    return [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16) / 255);
  });
}
