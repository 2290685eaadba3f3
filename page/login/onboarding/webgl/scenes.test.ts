/*
 * Checks the arithmetic behind the two scenes without a canvas or a worker. The silk is stepped
 * frame by frame with invented timestamps 20 ms apart, while the strands' colours and counts need
 * a single call.
 */
import { describe, expect, it } from 'vitest';
import { firstSilkFrame, nextSilkFrame, type SilkFrame, type SilkSettings, stillSilkFrame } from './silkMotion';
import { strandUniforms } from './strandsLook';

describe('the silk', () => {
  const look = { hue: 252, saturation: 0.6, brightness: 1, speed: 0.5, damping: 0.1, textureScale: 1 };
  const settings: SilkSettings = { look, pointer: { x: 0.5, y: 0.5, activity: 1.08 } };

  function run(frames: number, target = settings): SilkFrame {
    let frame = firstSilkFrame(settings);
    for (let index = 0; index < frames; index++) frame = nextSilkFrame(frame, target, 1000 + 20 * index);
    return frame;
  }

  it('glides: half-way to a new hue after twelve frames', () => {
    // Each frame leaves 0.945 of the distance, and 0.945 to the twelfth is about 0.51: some 7.1 of
    // the 14 degrees remain, which gives 245.1.
    expect(run(12, { ...settings, look: { ...look, hue: 238 } }).look.hue).toBeCloseTo(245, 0);
  });

  it('goes on where it stood after a hidden minute', () => {
    // The first frame has no earlier timestamp and adds no time, so 11 frames make 10 steps: 10 ×
    // 0.02 s × speed 0.5 = 0.1.
    const before = run(11);
    expect(before.time).toBeCloseTo(0.1);
    // The long gap is cut to 0.05 s, which adds 0.025 at speed 0.5.
    expect(nextSilkFrame(before, settings, 61_000).time).toBeCloseTo(0.125);
  });

  it('lets go of the pointer when it stands still, and resumes without a jump', () => {
    const moving = run(30);
    const still = stillSilkFrame(moving);
    expect([moving.pointer.activity > 1, still.pointer.activity]).toEqual([true, 0]);
    // The still frame has dropped its timestamp, so the next step is zero seconds long.
    expect(nextSilkFrame(still, settings, 61_000).time).toBe(moving.time);
  });
});

describe('the strands', () => {
  it.each([
    { colors: [], count: 0, colorCount: 0, strandCount: 1, last: [1, 1, 1] },
    { colors: ['#000000', '#FF0033'], count: 3.6, colorCount: 2, strandCount: 4, last: [1, 0, 0.2] },
    { colors: [...Array(8).fill('#00ff00'), '#ff0000'], count: 20, colorCount: 8, strandCount: 12, last: [0, 1, 0] },
  ])('fits $colors.length colours and $count strands into the shader', ({ colorCount, strandCount, last, ...look }) => {
    const { palette, ...counts } = strandUniforms(look);
    expect(counts).toEqual({ colorCount, strandCount });
    // Exactly one entry from index 7 on also proves that the palette has eight places.
    expect(palette.slice(7)).toEqual([last]);
  });
});
