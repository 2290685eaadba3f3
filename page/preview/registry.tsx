/*
 * Maps file extensions to the views that draw them. The table of defaults fills a registry through
 * the same register method that later callers use, so a later entry replaces an earlier one
 * extension by extension. Lookups that find nothing get the fallback view. Images, videos and the
 * fallback are imported directly, while the other views load late and show a loading state
 * meanwhile.
 */
import type { ComponentType } from 'react';
import { getExtension } from '@/framework/format/files';
import { lateCode } from '@/framework/late/lateCode';
import { lateView, viewOf } from '@/framework/late/lateView';
import { FallbackRenderer } from './media/FallbackRenderer';
import { ImageRenderer, VideoRenderer } from './media/MediaRenderers';
import type { RendererProps } from './renderer';
import { RendererState } from './states/RendererState';

type Renderer = ComponentType<RendererProps>;

export interface FileRendererEntry {
  type: 'image' | 'video' | 'pdf' | 'markdown' | 'code' | 'json' | 'jsonl' | 'text' | 'excel' | 'unknown';
  /** Without the dot. */
  extensions: readonly string[];
  renderer: Renderer;
  /** The renderer downloads the file itself, instead of handing its address to an element or to the PDF viewer. */
  needsFetch: boolean;
}

const loading = <RendererState type="loading" />;
/**
 * One import serves the code, text and JSON views, which viewOf picks from the same module.
 */
const sources = lateCode(() => import('./source/SourceRenderers'));
const CodeRenderer = viewOf(sources, (code) => code.CodeRenderer, loading);
const TextRenderer = viewOf(sources, (code) => code.TextRenderer, loading);
const JsonRenderer = viewOf(sources, (code) => code.JsonRenderer, loading);
const JsonlRenderer = lateView(() => import('./source/JsonlRenderer').then((m) => m.JsonlRenderer), loading);
const PdfRenderer = lateView(() => import('./pdf/PdfRenderer').then((m) => m.PdfRenderer), loading);
const MarkdownRenderer = lateView(() => import('./markdown/MarkdownRenderer').then((m) => m.MarkdownRenderer), loading);
const HtmlRenderer = lateView(() => import('./html/HtmlRenderer').then((m) => m.HtmlRenderer), loading);
const ExcelRenderer = lateView(() => import('./sheet/ExcelRenderer').then((m) => m.ExcelRenderer), loading);

const CODE = 'js jsx ts tsx css scss less xml yaml yml py java c cpp h hpp go rs rb php sh bash sql vue svelte';

/**
 * Extensions are parted by single spaces, since the constructor splits on them. A type may stand
 * in two rows: html is of type 'text' but has a view of its own.
 */
const DEFAULTS: [type: FileRendererEntry['type'], extensions: string, renderer: Renderer, needsFetch: boolean][] = [
  ['image', 'png jpg jpeg gif bmp webp svg', ImageRenderer, false],
  ['video', 'mp4 m4v mov webm ogv ogg', VideoRenderer, false],
  ['pdf', 'pdf', PdfRenderer, false],
  ['markdown', 'md markdown', MarkdownRenderer, true],
  ['code', CODE, CodeRenderer, true],
  ['json', 'json', JsonRenderer, true],
  ['jsonl', 'jsonl', JsonlRenderer, true],
  ['text', 'html htm', HtmlRenderer, true],
  ['text', 'txt log ini conf cfg', TextRenderer, true],
  ['excel', 'xlsx xls xlsb xlsm csv', ExcelRenderer, true],
];

/** Which view draws a file. Its name says so first, then its extension field. */
export class FileRendererRegistry {
  readonly #entries = new Map<string, FileRendererEntry>();
  #fallback: Renderer = FallbackRenderer;

  constructor() {
    for (const [type, extensions, renderer, needsFetch] of DEFAULTS) {
      this.register({ type, extensions: extensions.split(' '), renderer, needsFetch });
    }
  }

  /** Takes its extensions from whichever entry had them. */
  register(entry: FileRendererEntry): void {
    // A replaced entry keeps the extension in its own list, so the map alone tells who draws it.
    for (const extension of entry.extensions) this.#entries.set(extension.toLowerCase(), entry);
  }

  getRenderer(extension: string, name?: string): FileRendererEntry {
    const entry = this.#entries.get(getExtension(extension, name));
    // Made anew for each unknown file, so a fallback set later counts from the next call on.
    return entry ?? { type: 'unknown', extensions: [], renderer: this.#fallback, needsFetch: false };
  }

  setFallback(renderer: Renderer): void {
    this.#fallback = renderer;
  }

  canPreview(extension: string, name?: string): boolean {
    // False for what only the fallback would draw, although getRenderer still answers with an
    // entry.
    return this.#entries.has(getExtension(extension, name));
  }

  getSupportedExtensions(): string[] {
    return [...this.#entries.keys()];
  }

  getExtensionsByType(type: FileRendererEntry['type']): string[] {
    // Goes by the map and not by the entries' lists, so an extension that moved to another type is
    // left out. With the defaults, 'text' gives html, htm, txt, log, ini, conf and cfg.
    return this.getSupportedExtensions().filter((extension) => this.#entries.get(extension)?.type === type);
  }
}

export const fileRendererRegistry = new FileRendererRegistry();
