/*
 * Shows one slide as a live page or as its HTML source, with a header to switch between them. The
 * HTML is the given content or else the text fetched from the address; while there is none, the
 * content gate stands in its place. The slide runs in a sandboxed frame that reports its natural
 * size by message, and the width of the surrounding box then decides the scale.
 */
import { Code, Eye } from 'lucide-react';
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { SandboxedFrame } from '@/framework/frames/SandboxedFrame';
import { useI18n } from '@/framework/text/I18nProvider';
import type { JsonObject } from '@/imClient/frames';
import { numberOf } from '@/messages/payload';
import { SizedSource } from '../source/SizedSource';
import { ContentGate } from '../states/ContentGate';
import { RendererState } from '../states/RendererState';
import { useFileContent, useText } from '../useFileContent';
import { withSizeReporter } from './pptData';

/**
 * Assumed until the slide has reported its own size.
 */
const FIRST_SIZE = { width: 1280, height: 720 };

interface PptPageProps {
  /** The number shown. */
  index: number;
  total: number;
  /**
   * Goes into the frame with the HTML and has to come back in the size message.
   */
  pageId: string;
  /** Without the header that leads to the page's source. */
  previewOnly: boolean;
  /**
   * Takes precedence over what is fetched from `url`.
   */
  content?: string;
  url: string;
}

export const PptPageRenderer = memo(function PptPageRenderer(props: PptPageProps) {
  const { index, total, pageId, previewOnly, content, url } = props;
  const { t } = useI18n();
  // The source is mounted only while it shows, whereas the frame is merely hidden and so keeps its
  // state.
  const [showsCode, setShowsCode] = useState(false);
  const file = { url, name: `${index}.html`, extension: 'html' };
  // Runs even when `content` is given, because hooks can't be called conditionally.
  const fetched = useFileContent(file);
  const fetchedText = useText(fetched.bytes);
  // Empty content isn't replaced by the fetched text, but counts as no HTML below.
  const html = content ?? fetchedText;
  const badge = `${index}/${total}`;

  return (
    <section className="vz-slide" aria-label={badge} data-page={index}>
      {!previewOnly && (
        <header className="vz-slide__head">
          <IconButton
            icon={<Eye />}
            label={t('base.filePreview.preview')}
            aria-pressed={!showsCode}
            onClick={() => setShowsCode(false)}
          />
          <IconButton
            icon={<Code />}
            label={t('base.filePreview.source')}
            aria-pressed={showsCode}
            onClick={() => setShowsCode(true)}
          />
          <Tag>{badge}</Tag>
        </header>
      )}
      {html ? (
        <>
          <div className="vz-slide__code" data-theme="dark" hidden={!showsCode}>
            <p className="vz-renderer__bar">
              <span className="vz-slide__dots" />
              HTML
            </p>
            {showsCode && <SizedSource text={html} size={html.length} language="html" />}
          </div>
          <ScaledPage title={badge} html={html} pageId={pageId} hidden={showsCode} />
        </>
      ) : (
        <div className="vz-slide__state">
          <ContentGate file={file} content={fetched}>
            <RendererState type="empty" />
          </ContentGate>
        </div>
      )}
    </section>
  );
});

/** At its natural size, scaled to the width that there is. */
function ScaledPage({ title, html, pageId, hidden }: { title: string; html: string; pageId: string; hidden: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState(FIRST_SIZE);
  // 0 until the box has been measured, which gives a scale of 1.
  const [room, setRoom] = useState(0);
  // A room of 640 for a slide of 1280 by 720 gives 0.5, and the box becomes 360 high.
  const scale = room > 0 ? room / size.width : 1;

  useLayoutEffect(() => {
    // A box that isn't displayed has a width of 0. The last width is kept then, so that the slide
    // doesn't jump when it is shown again.
    const observer = new ResizeObserver(() => setRoom((before) => box.current?.clientWidth || before));
    // Observing reports once at the start, so the first measure needs no call of its own.
    if (box.current) observer.observe(box.current);
    return () => observer.disconnect();
  }, []);

  function receive(message: JsonObject) {
    const [width, height] = [numberOf(message.width), numberOf(message.height)];
    // The slide's own scripts may send messages too, so type and page must both match.
    const isOwn = message.type === 'ppt_page_size' && message.pageId === pageId;
    // A width of 0 would make the scale infinite.
    if (isOwn && width > 0 && height > 0) setSize({ width, height });
  }

  // Scaling by CSS leaves the space an element takes unchanged, so the box is given the scaled
  // height itself.
  return (
    <div ref={box} className="vz-slide__page" style={{ height: size.height * scale }} hidden={hidden}>
      <SandboxedFrame
        title={title}
        html={withSizeReporter(html, pageId)}
        loading={<RendererState type="loading" />}
        style={{ ...size, scale }}
        onMessage={receive}
      />
    </div>
  );
}
