import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { ImageRenderer, VideoRenderer } from '../media/MediaRenderers';
import { fileRendererRegistry } from '../registry';
import type { RendererProps } from '../renderer';
import { useFileFocus } from './useFileFocus';

const logError = (text: string) => console.error('FilePreview error:', text);

/** A file in the renderer of its kind. A picture or a video is one whatever its name says. */
export function FileBody(props: RendererProps) {
  const { category, extension, name, url } = props.file;
  const { renderer } = fileRendererRegistry.getRenderer(extension, name);
  const Renderer = category === 'image' ? ImageRenderer : category === 'video' ? VideoRenderer : renderer;
  const body = useFileFocus(url);
  return (
    <div ref={body} className="vz-renderer">
      <ErrorBoundary resetKey={url}>
        <Renderer onError={logError} {...props} />
      </ErrorBoundary>
    </div>
  );
}
