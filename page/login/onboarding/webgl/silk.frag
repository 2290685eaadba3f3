precision highp float;

uniform vec2 iResolution;
uniform float iTime;
uniform vec3 iMouse; // The pointer in pixels, and its activity.
uniform float uHue;
uniform float uSaturation;
uniform float uBrightness;
uniform float uTextureScale;

vec3 hsl(float hue, float saturation, float lightness) {
  vec3 pure = clamp(abs(mod(hue / 60.0 + vec3(0.0, 4.0, 2.0), 6.0) - 3.0) - 1.0, 0.0, 1.0);
  return lightness + clamp(saturation, 0.0, 1.0) * (pure - 0.5) * (1.0 - abs(2.0 * lightness - 1.0));
}

// 1 up to `near`, 0 from `far` on.
float falloff(float near, float far, float x) {
  return 1.0 - smoothstep(near, far, x);
}

// The threads of the fabric: four layers, each turned and twice as fine as the one before.
float grain(vec2 point) {
  float sum = 0.0;
  for (int octave = 0; octave < 4; octave++) {
    float threads = sin(555.0 * (point.x - point.y)) * sin(1444.0 * point.y);
    sum += (0.4 - 0.1 * float(octave)) * (smoothstep(-0.5, 0.9, threads) - 0.4);
    point = vec2(1.6 * point.x - 1.2 * point.y, 1.2 * point.x + 1.6 * point.y);
  }
  return sum;
}

// Where on the cloth this pixel lies, after the ripple and the pointer have moved it.
vec2 clothPoint(float unit) {
  vec2 point = gl_FragCoord.xy / unit;
  point.y += 0.03 * sin(8.0 * point.x - iTime);
  if (iMouse.z > 1.0) point += 0.08 * falloff(0.0, 0.5, distance(iMouse.xy / unit, point));
  return uTextureScale * point;
}

float luma(float sheen, float fold) {
  vec3 grey = (sheen + 0.7 * fold * vec3(1.0, 0.83, 0.6)) * (1.0 - max(0.0, 0.8 * fold));
  vec3 inverted = 1.0 - pow(max(grey, 0.0), 0.3 / vec3(0.52, 0.5, 0.4));
  return dot(inverted, vec3(0.299, 0.587, 0.114));
}

vec3 dye(float light, float fold) {
  float highlight = max(fold, 0.0);
  float hue = uHue - 12.0 + 28.0 * clamp(2.2 * fold + 0.5, 0.0, 1.0);
  vec3 silk = hsl(hue, 0.95 * uSaturation, clamp(0.1 + 0.72 * light + 0.12 * highlight, 0.0, 0.9));
  vec3 deep = hsl(uHue - 20.0, 0.62 * uSaturation, 0.075);
  return mix(deep, silk, clamp(0.2 + 0.9 * light, 0.0, 1.0)) + 0.08 * highlight * hsl(uHue + 26.0, 0.68, 0.68);
}

void main() {
  float unit = min(iResolution.x, iResolution.y);
  vec2 point = clothPoint(unit);
  float diagonal = point.x + point.y;
  float across = 2.0 * point.x + 5.0 * point.y;
  float phase = 5.0 * (diagonal + cos(across)) + sin(12.0 * diagonal) - iTime;

  float wave = sin(phase);
  float height = (0.7 + 0.3 * (0.5 * wave * wave + wave)) * (0.92 + 0.45 * grain(point * unit * 0.00054));
  float sheen = sqrt(0.9 * height + 0.1);

  // Rising folds catch twice as much light as falling ones.
  float slope = (5.0 * (1.0 - 2.0 * sin(across)) + 12.0 * cos(12.0 * diagonal)) * cos(phase);
  float fold = 0.005 * slope * (sign(slope) + 3.0);

  float vignette = falloff(0.22, 0.94, distance(gl_FragCoord.xy / iResolution, vec2(0.5, 0.48)));
  gl_FragColor = vec4(dye(luma(sheen, fold), fold) * (0.68 + 0.4 * vignette) * uBrightness, 1.0);
}
