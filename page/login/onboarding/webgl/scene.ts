/** What the page tells a scene's worker, whenever any of it changes. */
export interface SceneInput<Settings> {
  /** The drawing buffer's size in pixels. */
  width: number;
  height: number;
  /** One picture instead of an animation. */
  still: boolean;
  settings: Settings;
}

/** The canvas comes first and once. */
export type SceneRequest<Settings> = { canvas: OffscreenCanvas } | SceneInput<Settings>;

/** `drawing`: the first picture is there. `failed`: no context, no program, or the context was lost. */
export type SceneReport = 'drawing' | 'failed';

export type DrawFrame<Settings> = (input: SceneInput<Settings>, timestamp: number) => void;

/** Prepares a canvas for drawing. Answers nothing where that isn't possible. */
export type CreateScene<Settings> = (canvas: OffscreenCanvas) => DrawFrame<Settings> | undefined;
