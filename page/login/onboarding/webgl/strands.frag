#version 300 es
precision highp float;

const float PI = 3.14159265;
const int MAX_STRANDS = 12;
const int MAX_COLORS = 8;

uniform float uTime;
uniform vec2 uResolution;
uniform vec3 uColors[MAX_COLORS];
uniform int uColorCount;
uniform int uStrandCount;
uniform float uSpeed;
uniform float uAmplitude;
uniform float uWaviness;
uniform float uThickness;
uniform float uGlow;
uniform float uTaper;
uniform float uSpread;
uniform float uHueShift;
uniform float uIntensity;
uniform float uOpacity;
uniform float uScale;
uniform float uSaturation;

out vec4 pixel;

// The palette as a ring: after the last colour comes the first.
vec3 colorAt(float place) {
  if (uColorCount == 0) return 0.5 + 0.5 * cos(2.0 * PI * (place + vec3(0.0, 0.33, 0.67)));
  float position = fract(place) * float(uColorCount);
  int index = int(position) % uColorCount;
  return mix(uColors[index], uColors[(index + 1) % uColorCount], fract(position));
}

// Two waves that travel against each other, between -1 and 1.
float wave(float strand, float x) {
  float phase = 1.7 * strand * uSpread;
  float along = x * (2.0 + 0.35 * strand) * uWaviness;
  float travel = uTime * uSpeed * (1.4 + 1.2 * strand);
  return 0.6 * sin(along + travel + phase) + 0.4 * sin(1.1 * along - 0.7 * travel + 1.7 * phase);
}

void main() {
  vec2 point = (gl_FragCoord.xy - 0.5 * uResolution) / uResolution.y / max(uScale, 0.0001);
  vec2 fromCentre = 2.0 * gl_FragCoord.xy / uResolution - 1.0;
  float energy = 0.06 + 0.94 * uIntensity;
  float envelope = pow(max(cos(0.5 * PI * fromCentre.x), 0.0), uTaper);
  float reach = (0.1 + 0.02 * energy) * envelope * uAmplitude;
  float width = (0.001 + 0.05 * energy) * (0.35 + envelope) * uThickness;

  vec3 light = vec3(0.0);
  for (int index = 0; index < min(uStrandCount, MAX_STRANDS); index++) {
    float strand = float(index);
    float nearness = width / (abs(point.y - reach * wave(strand, point.x)) + 0.45 * width);
    float place = strand / float(uStrandCount) + 0.3 * point.x + 0.04 * uTime + uHueShift;
    light += colorAt(place) * nearness * nearness * envelope;
  }

  vec3 color = 1.0 - exp(-uGlow * light * (0.45 + 0.7 * energy));
  color = max(mix(vec3(dot(color, vec3(0.2126, 0.7152, 0.0722))), color, uSaturation), 0.0);

  float band = 1.0 - smoothstep(0.56, 0.96, abs(fromCentre.y));
  float alpha = min(max(color.r, max(color.g, color.b)), 1.0) * uOpacity * band;
  pixel = vec4(color * alpha, alpha);
}
