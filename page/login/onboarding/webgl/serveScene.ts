import type { CreateScene, DrawFrame, SceneInput, SceneReport, SceneRequest } from './scene';

/** The whole life of a scene's worker: takes the page's canvas and draws on it until the page ends the worker. */
export function serveScene<Settings>(createScene: CreateScene<Settings>): void {
  const report = (state: SceneReport) => postMessage(state);
  let draw: DrawFrame<Settings> | undefined;
  let input: SceneInput<Settings>;
  let frameRequested = false;
  let hasDrawn = false;

  function requestFrame(): void {
    if (frameRequested) return;
    frameRequested = true;
    requestAnimationFrame((timestamp) => {
      frameRequested = false;
      if (!draw) return;
      draw(input, timestamp);
      if (!hasDrawn) report('drawing');
      hasDrawn = true;
      if (!input.still) requestFrame();
    });
  }

  addEventListener('message', ({ data }: MessageEvent<SceneRequest<Settings>>) => {
    if ('canvas' in data) {
      data.canvas.addEventListener('webglcontextlost', () => report('failed'));
      draw = createScene(data.canvas);
      if (!draw) report('failed');
    } else {
      input = data;
      requestFrame();
    }
  });
}
