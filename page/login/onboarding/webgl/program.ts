type Context = WebGLRenderingContext | WebGL2RenderingContext;

/** One triangle that is large enough to cover the whole canvas. */
const TRIANGLE = new Float32Array([-1, -1, 3, -1, -1, 3]);

/** A fragment shader that is run for every pixel of the canvas. */
export interface Picture {
  uniform(name: string): WebGLUniformLocation | null;
  /** Gives the canvas this size, then draws. */
  draw(width: number, height: number): void;
}

/** The vertex shader has one attribute, `position`. Answers nothing when the program can't be built. */
export function createPicture(gl: Context, vertexSource: string, fragmentSource: string): Picture | undefined {
  const program = createProgram(gl, vertexSource, fragmentSource);
  if (!program) return undefined;

  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's own method, not a hook
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, TRIANGLE, gl.STATIC_DRAW);
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);

  const locations = new Map<string, WebGLUniformLocation | null>();
  return {
    uniform(name) {
      if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name));
      return locations.get(name) ?? null;
    },
    draw(width, height) {
      if (gl.canvas.width !== width || gl.canvas.height !== height) Object.assign(gl.canvas, { width, height });
      gl.viewport(0, 0, width, height);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
    },
  };
}

function createProgram(gl: Context, vertexSource: string, fragmentSource: string): WebGLProgram | undefined {
  const vertexShader = createShader(gl, gl.VERTEX_SHADER, vertexSource);
  const fragmentShader = createShader(gl, gl.FRAGMENT_SHADER, fragmentSource);
  if (!vertexShader || !fragmentShader) return undefined;

  const program = gl.createProgram();
  gl.attachShader(program, vertexShader);
  gl.attachShader(program, fragmentShader);
  gl.bindAttribLocation(program, 0, 'position');
  gl.linkProgram(program);
  gl.deleteShader(vertexShader);
  gl.deleteShader(fragmentShader);
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program;

  console.error(gl.getProgramInfoLog(program));
  gl.deleteProgram(program);
  return undefined;
}

function createShader(gl: Context, type: GLenum, source: string): WebGLShader | undefined {
  const shader = gl.createShader(type);
  if (!shader) return undefined;

  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;

  console.error(gl.getShaderInfoLog(shader));
  gl.deleteShader(shader);
  return undefined;
}
