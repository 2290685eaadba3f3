/** What the window of a signed-in user begins with, beside the texts. */
const FIRST_SCREEN = /\/(MainWindow\.tsx|SessionWork\.tsx|sessionCode\.ts)$/;

/** @typedef {import('vite').Rolldown.OutputBundle} Bundle */

/**
 * Has the document ask for the code of the first screen, which the entry would only do once it runs.
 * @returns {import('vite').Plugin}
 */
export function preloadFirstScreen() {
  return {
    name: 'preload-first-screen',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle }) {
        if (!bundle) return html;
        const code = filesOf(bundle, ({ moduleIds }) => moduleIds.some((id) => FIRST_SCREEN.test(id)));
        /** @param {string} name */
        const texts = (name) => filesOf(bundle, (chunk) => chunk.name === name);
        /** @param {string} locale */
        const visit = (locale) => ({ signIn: texts(locale), session: [...texts(`${locale}-late`), ...code] });
        const files = JSON.stringify({ 'zh-CN': visit('zh-CN'), 'en-US': visit('en-US') });
        // The character set has to come first, and a script waits for the style sheets before it.
        return html.replace(/<meta charset.*>/, (first) => `${first}\n    <script>(${preload})(${files})</script>`);
      },
    },
  };
}

/**
 * Runs in the page. A wrong guess costs no more than a download.
 * @param {Record<'zh-CN' | 'en-US', { signIn: string[], session: string[] }>} files
 */
function preload(files) {
  try {
    const language = localStorage.getItem('zuno:locale') ?? navigator.language;
    const { signIn, session } = files[language.startsWith('zh') ? 'zh-CN' : 'en-US'];
    const isSignedIn = [sessionStorage, localStorage].some((storage) =>
      Object.keys(storage).some((key) => key.startsWith('token') && storage.getItem(key)),
    );
    for (const href of isSignedIn ? [...signIn, ...session] : signIn) {
      const as = href.endsWith('.css') ? 'style' : 'script';
      document.head.append(
        Object.assign(document.createElement('link'), { rel: 'preload', as, href, crossOrigin: '' }),
      );
    }
  } catch {
    // Blocked storage holds no session.
  }
}

/**
 * These chunks, what they import and their styles, without what the entry brings.
 * @param {Bundle} bundle
 * @param {(chunk: import('vite').Rolldown.OutputChunk) => boolean} isMeant
 */
function filesOf(bundle, isMeant) {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
  const byEntry = new Set(
    chunks.filter(({ isEntry }) => isEntry).flatMap((entry) => [entry.fileName, ...entry.imports]),
  );
  const needed = new Set(chunks.filter(isMeant));
  // A set also goes through what is added on the way.
  for (const { imports } of needed) {
    for (const chunk of chunks) if (imports.includes(chunk.fileName) && !byEntry.has(chunk.fileName)) needed.add(chunk);
  }
  const files = [...needed].flatMap(({ viteMetadata, fileName }) => [...(viteMetadata?.importedCss ?? []), fileName]);
  return files.map((file) => `/${file}`);
}
