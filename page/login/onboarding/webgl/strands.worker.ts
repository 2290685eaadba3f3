/*
 * Draws the strands in a worker, on a canvas that serveScene hands over. It remembers nothing
 * between pictures: each follows from the current settings and the timestamp alone, so changed
 * settings show at once, without a glide.
 */
import { createPicture } from './program';
import { serveScene } from './serveScene';
import fragmentShaderSource from './strands.frag?raw';
import { type StrandsLook, strandUniforms } from './strandsLook';

/**
 * The version must stand at the very start of the string; a line break before it would stop the
 * shader from compiling.
 */
const vertexShaderSource = `#version 300 es
in vec2 position;
void main() { gl_Position = vec4(position, 0.0, 1.0); }`;

serveScene<StrandsLook>((canvas) => {
  // The shader writes every pixel once and has no edges, so there is nothing to clear, blend or smooth.
  const gl = canvas.getContext('webgl2', { alpha: true, premultipliedAlpha: true, antialias: false, depth: false });
  const picture = gl && createPicture(gl, vertexShaderSource, fragmentShaderSource);
  if (!picture) return undefined;

  return ({ width, height, settings }, timestamp) => {
    const { palette, colorCount, strandCount } = strandUniforms(settings);
    gl.uniform2f(picture.uniform('uResolution'), width, height);
    // Eight colours of three parts make one flat list of 24 numbers, whatever the number of
    // colours chosen.
    gl.uniform3fv(picture.uniform('uColors'), palette.flat());
    gl.uniform1i(picture.uniform('uColorCount'), colorCount);
    gl.uniform1i(picture.uniform('uStrandCount'), strandCount);

    // The keys are the uniforms' names in the shader, so renaming one here means renaming it
    // there.
    const numbers = {
      uTime: timestamp / 1000,
      uSpeed: settings.speed,
      uAmplitude: settings.amplitude,
      uWaviness: settings.waviness,
      uThickness: settings.thickness,
      uGlow: settings.glow,
      uTaper: settings.taper,
      uSpread: settings.spread,
      uHueShift: settings.hueShift,
      uIntensity: settings.intensity,
      uOpacity: settings.opacity,
      uScale: settings.scale,
      uSaturation: settings.saturation,
    };
    for (const [name, value] of Object.entries(numbers)) gl.uniform1f(picture.uniform(name), value);
    picture.draw(width, height);
  };
});
