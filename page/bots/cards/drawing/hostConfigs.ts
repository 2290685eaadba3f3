import { HostConfig } from 'adaptivecards/lib/host-config';
import { KILN_RENDER_PROFILE, type RenderProfile } from '../decideCardBody';

/** The renderer writes them into the drawing as they are, so a card follows the theme without being drawn again. */
const COLOR_TOKENS = {
  textDefault: 'var(--vz-text-primary)',
  textSubtle: 'var(--vz-text-secondary)',
  line: 'var(--vz-border-default)',
  accent: 'var(--vz-text-accent)',
  background: 'var(--vz-bg-surface)',
  emphasisBackground: 'var(--vz-bg-inset)',
  accentBackground: 'var(--vz-accent-tint-10)',
  good: 'var(--vz-color-success)',
  goodBackground: 'var(--vz-color-success-bg)',
  warning: 'var(--vz-color-warning)',
  warningBackground: 'var(--vz-color-warning-bg)',
  attention: 'var(--vz-color-danger)',
  attentionBackground: 'var(--vz-color-danger-bg)',
};

/** As many as a card has nodes. The renderer would draw five and drop the rest without a word. */
const MAX_ACTIONS = 200;

/** The Kiln look takes the same tokens: its style sheet gives them fixed values. */
export function createCardHostConfig(renderProfile: RenderProfile): HostConfig {
  const isKiln = renderProfile === KILN_RENDER_PROFILE;
  const font = {
    fontSizes: { small: 12, default: 13, medium: 14, large: 17, extraLarge: isKiln ? 18 : 20 },
    fontWeights: { lighter: 200, default: 400, bolder: 600 },
  };
  return new HostConfig({
    supportsInteractivity: true,
    fontTypes: {
      default: { ...font, fontFamily: 'var(--vz-font-sans)' },
      monospace: { ...font, fontFamily: 'var(--vz-font-mono)' },
    },
    lineHeights: { small: 16, default: 20, medium: 22, large: 24, extraLarge: 28 },
    spacing: { small: 4, default: 8, medium: 12, large: 16, extraLarge: 20, padding: 16 },
    separator: { lineThickness: 1, lineColor: COLOR_TOKENS.line },
    actions: {
      maxActions: MAX_ACTIONS,
      buttonSpacing: 8,
      spacing: 'default',
      actionsOrientation: 'horizontal',
      actionAlignment: isKiln ? 'right' : 'left',
      iconPlacement: 'leftOfTitle',
      iconSize: isKiln ? 14 : 16,
    },
    factSet: {
      title: { color: 'default', isSubtle: true, weight: 'default', wrap: true, maxWidth: 80 },
      value: { color: 'default', isSubtle: false, weight: 'default', wrap: true },
      spacing: 6,
    },
    inputs: {
      errorMessage: { color: 'attention', size: 'small' },
      // Nothing here fetches choices while one types.
      allowDynamicallyFilteredChoiceSet: false,
    },
    containerStyles: {
      default: styleOn(COLOR_TOKENS.background),
      emphasis: styleOn(COLOR_TOKENS.emphasisBackground),
      accent: styleOn(isKiln ? COLOR_TOKENS.background : COLOR_TOKENS.accentBackground),
      good: styleOn(COLOR_TOKENS.goodBackground),
      warning: styleOn(COLOR_TOKENS.warningBackground),
      attention: styleOn(COLOR_TOKENS.attentionBackground),
    },
  });
}

function styleOn(backgroundColor: string) {
  const highlightColors = { default: COLOR_TOKENS.warningBackground, subtle: COLOR_TOKENS.warningBackground };
  const ink = (color: string, subtle = color) => ({ default: color, subtle, highlightColors });
  const text = ink(COLOR_TOKENS.textDefault, COLOR_TOKENS.textSubtle);
  return {
    backgroundColor,
    foregroundColors: {
      default: text,
      // The renderer's own black would vanish in the dark theme.
      dark: text,
      // As `card.css` has it for the ground.
      light: ink('var(--light)'),
      accent: ink(COLOR_TOKENS.accent),
      good: ink(COLOR_TOKENS.good),
      warning: ink(COLOR_TOKENS.warning),
      attention: ink(COLOR_TOKENS.attention),
    },
  };
}
