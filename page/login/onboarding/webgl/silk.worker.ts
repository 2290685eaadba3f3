/*
 * Draws the silk in a worker. serveScene hands over the canvas once and then calls the returned
 * function for each picture; that function moves the remembered frame on, sets the uniforms from
 * it and draws last, because a draw uses the uniforms set before it.
 */
import { createPicture } from './program';
import { serveScene } from './serveScene';
import fragmentShaderSource from './silk.frag?raw';
import { firstSilkFrame, nextSilkFrame, type SilkFrame, type SilkSettings, stillSilkFrame } from './silkMotion';

const vertexShaderSource = `
attribute vec2 position;
void main() { gl_Position = vec4(position, 0.0, 1.0); }`;

serveScene<SilkSettings>((canvas) => {
  const gl = canvas.getContext('webgl', {
    alpha: false,
    antialias: false,
    depth: false,
    stencil: false,
    premultipliedAlpha: false,
  });
  const picture = gl && createPicture(gl, vertexShaderSource, fragmentShaderSource);
  // Without a context or a picture, serveScene reports the failure to the page.
  if (!picture) return undefined;

  // Kept between pictures, since each one glides on from the one before. The first takes its look
  // straight from the settings.
  let frame: SilkFrame | undefined;
  return ({ width, height, still, settings }, timestamp) => {
    frame ??= firstSilkFrame(settings);
    frame = still ? stillSilkFrame(frame) : nextSilkFrame(frame, settings, timestamp);
    const { look, pointer, time } = frame;

    gl.uniform2f(picture.uniform('iResolution'), width, height);
    gl.uniform1f(picture.uniform('iTime'), time);
    // Fractions become pixels here: 0.5 of a width of 800 is 400. The activity stays unscaled.
    gl.uniform3f(picture.uniform('iMouse'), pointer.x * width, pointer.y * height, pointer.activity);
    gl.uniform1f(picture.uniform('uHue'), look.hue);
    gl.uniform1f(picture.uniform('uSaturation'), look.saturation);
    gl.uniform1f(picture.uniform('uBrightness'), look.brightness);
    gl.uniform1f(picture.uniform('uTextureScale'), look.textureScale);
    picture.draw(width, height);
  };
});
