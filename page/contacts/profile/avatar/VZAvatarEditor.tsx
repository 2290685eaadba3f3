import { ZoomIn, ZoomOut } from 'lucide-react';
import { type CSSProperties, type Ref, useImperativeHandle, useRef, useState } from 'react';
import AvatarEditor, { type AvatarEditorRef } from 'react-avatar-editor';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './VZAvatarEditor.css';

/** The radius is more than half a side, so that the crop shows as a circle. */
const CIRCLE: CropFrame = { size: 262, border: 70, radius: 280 };
const FRAME_COLOR: [number, number, number, number] = [255, 255, 255, 0.6];
const DEFAULT_SCALE = 1.2;
const MIN_SCALE = 0.5;
const MAX_SCALE = 3;
const SCALE_STEP = 0.1;

/** Takes back the canvas's own inline size, so that the style sheet can fit it into a low window. */
const EDITOR_CANVAS_STYLE: CSSProperties = { display: 'block', width: '100%', height: 'auto' };

export interface VZAvatarEditorHandle {
  /** The crop area. Nothing while no picture shows: the canvas would be a blank avatar. */
  getImageScaledToCanvas(): HTMLCanvasElement | undefined;
}

/** In pixels: the crop's side, what shows around it, and how round its corners are. */
export interface CropFrame {
  size: number;
  border: number;
  radius: number;
  /** Below 1 the picture can be smaller than the crop. */
  minScale?: number;
}

interface VZAvatarEditorProps {
  file: File;
  /** By default a circle. */
  frame?: CropFrame;
  /** The file is no picture that the browser can read. */
  onLoadFailure?: () => void;
  ref?: Ref<VZAvatarEditorHandle>;
}

/** Crops a picked picture. It brings the cropping library along. */
export function VZAvatarEditor({ file, frame = CIRCLE, onLoadFailure, ref }: VZAvatarEditorProps) {
  const { t } = useI18n();
  const editor = useRef<AvatarEditorRef>(null);
  const loaded = useRef<File>(undefined);
  const [zoom, setZoom] = useState({ file, scale: DEFAULT_SCALE });
  const scale = zoom.file === file ? zoom.scale : DEFAULT_SCALE;
  const { minScale = MIN_SCALE } = frame;

  function zoomTo(wanted: number) {
    setZoom({ file, scale: Math.min(Math.max(Math.round(wanted * 10) / 10, minScale), MAX_SCALE) });
  }

  useImperativeHandle(ref, () => ({
    getImageScaledToCanvas: () => (loaded.current === file ? editor.current?.getImageScaledToCanvas() : undefined),
  }));

  return (
    <div className="vz-avatar-editor">
      <div className="vz-avatar-editor__canvas">
        <AvatarEditor
          ref={editor}
          image={file}
          width={frame.size}
          height={frame.size}
          border={frame.border}
          borderRadius={frame.radius}
          color={FRAME_COLOR}
          scale={scale}
          style={EDITOR_CANVAS_STYLE}
          onRequestScaleChange={zoomTo}
          onLoadFailure={onLoadFailure}
          onLoadSuccess={() => {
            loaded.current = file;
          }}
        />
      </div>
      <div className="vz-avatar-editor__zoom">
        <IconButton
          icon={<ZoomOut data-each-click />}
          label={t('base.avatarEditor.zoomOut')}
          disabled={scale <= minScale}
          onClick={() => zoomTo(scale - SCALE_STEP)}
        />
        <input
          type="range"
          min={minScale}
          max={MAX_SCALE}
          step={SCALE_STEP}
          value={scale}
          aria-label={t('base.avatarEditor.zoom')}
          aria-valuetext={t('base.avatarEditor.zoomValue', { values: { value: Math.round(scale * 100) } })}
          onChange={(event) => zoomTo(Number(event.target.value))}
        />
        <IconButton
          icon={<ZoomIn data-each-click />}
          label={t('base.avatarEditor.zoomIn')}
          disabled={scale >= MAX_SCALE}
          onClick={() => zoomTo(scale + SCALE_STEP)}
        />
      </div>
    </div>
  );
}
