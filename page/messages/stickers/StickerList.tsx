/*
 * Draws the panel of the user's stickers: a tile that adds one, then a tile per sticker that sends
 * or deletes it, and a preview above the tile under the pointer. The list, its status and the
 * upload flag live in the view model, whose notifications redraw the component; its own state is
 * just the hovered tile. Entering a sticker's tile sets that state, while leaving the list,
 * entering the add tile, scrolling or resizing clears it. Preview mounts and unmounts with it,
 * which also starts and ends its waiting.
 */
import { autoUpdate, flip, offset, shift, useFloating } from '@floating-ui/react';
import { Plus, X } from 'lucide-react';
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { floatingHost } from '@/framework/controls/dialogStack';
import { EmptyState } from '@/framework/controls/EmptyState';
import { FileChooser } from '@/framework/controls/FileChooser';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { Sticker } from '@/im/sources/commonDataSource';
import type { StickerListVM } from './StickerListVM';
import { StickerPicture } from './StickerPicture';

const STICKER_PREVIEW_DELAY = 120;
/**
 * Serves twice: as the distance between tile and preview, and as the margin that the preview keeps
 * from the edges of the viewport.
 */
const STICKER_PREVIEW_GAP = 8;

/**
 * The tile is kept as an element because the preview is positioned against it.
 */
interface Hovered {
  sticker: Sticker;
  tile: Element;
}

/** The user's stickers as tiles, after the one that adds another. */
export function StickerList({ vm, onSticker }: { vm: StickerListVM; onSticker(sticker: Sticker): void }) {
  const { t } = useI18n();
  const [hovered, setHovered] = useState<Hovered>();
  useListener(vm);
  // A no-op while a load is running or done. After a failure, opening the panel again counts as
  // another try.
  useEffect(() => vm.ensureLoaded(), [vm]);

  // This return has to stay below the hooks, since React needs the same hooks in the same order at
  // each render.
  if (vm.status === 'failed') {
    const retry = <VZButton onClick={leavingFocusInPanel(vm.requestStickers)}>{t('base.filePreview.retry')}</VZButton>;
    return <EmptyState error title={t('base.sticker.loadFailed')} action={retry} />;
  }
  // A deleted sticker's tile can vanish under a resting pointer, with no event that clears the
  // state. Without this check the preview would stay, anchored to an element that has left the
  // page.
  const isHoveredListed = vm.stickers.some(({ sticker_id }) => sticker_id === hovered?.sticker.sticker_id);

  return (
    <ul className="vz-sticker-list" aria-busy={vm.status !== 'loaded'} onPointerLeave={() => setHovered(undefined)}>
      <li className="vz-sticker-item" onPointerEnter={() => setHovered(undefined)}>
        <AddTile vm={vm} />
      </li>
      {vm.stickers.map((sticker, index) => (
        <li
          key={sticker.sticker_id}
          className="vz-sticker-item"
          data-testid="input-sticker-item"
          onPointerEnter={({ currentTarget: tile }) => setHovered({ sticker, tile })}
        >
          <button
            type="button"
            className="vz-sticker-item__send"
            aria-label={t('base.sticker.item', { values: { number: index + 1 } })}
            onClick={() => onSticker(sticker)}
          >
            <StickerPicture path={sticker.path} format={sticker.format} />
          </button>
          <IconButton
            className="vz-sticker-del"
            size="sm"
            icon={<X />}
            label={t('base.sticker.delete')}
            onClick={leavingFocusInPanel(() => vm.remove(sticker))}
          />
        </li>
      ))}
      {vm.status === 'loaded' && vm.stickers.length === 0 && !vm.uploading && (
        <li className="vz-sticker-empty">{t('base.sticker.empty')}</li>
      )}
      {hovered && isHoveredListed && <Preview {...hovered} onHide={() => setHovered(undefined)} />}
    </ul>
  );
}

/** The click of a button that its own deed removes. The focus would fall to the page behind the panel. */
function leavingFocusInPanel(deed: () => unknown) {
  return ({ currentTarget }: MouseEvent) => {
    // Done before the deed, while the button is still in the document and its dialog can be found
    // from it.
    currentTarget.closest<HTMLElement>('[role=dialog]')?.focus();
    deed();
  };
}

function AddTile({ vm }: { vm: StickerListVM }) {
  const { t } = useI18n();
  const chooser = useRef<HTMLInputElement>(null);
  // Joined within the selector, so equal formats give equal strings, where a new array would
  // differ from the last one each time: png and gif become "png,gif".
  const accept = useRemoteConfig((config) => config.stickerUploadLimits.allowedFormats.join(','));

  return (
    <>
      <IconButton
        className="vz-sticker-add"
        icon={<Plus />}
        label={t('base.sticker.add')}
        loading={vm.uploading}
        onClick={() => chooser.current?.click()}
      />
      <FileChooser ref={chooser} accept={accept} onChoose={(file) => void vm.upload(file)} />
    </>
  );
}

/** It waits once, so a pointer that sweeps across the tiles shows nothing; from then on it follows at once. */
function Preview({ sticker, tile, onHide }: Hovered & { onHide(): void }) {
  // Never goes back to false. The list renders the preview without a key, so this state survives a
  // move from tile to tile and is lost when the hovering ends.
  const [due, setDue] = useState(false);
  const { refs, floatingStyles } = useFloating({
    placement: 'top',
    strategy: 'fixed',
    elements: { reference: tile },
    middleware: [offset(STICKER_PREVIEW_GAP), flip(), shift({ padding: STICKER_PREVIEW_GAP })],
    whileElementsMounted: autoUpdate,
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: it waits anew on each tile
  useEffect(() => {
    // Each new tile cancels the timer of the one before. With tiles entered at 0, 80 and 160 ms,
    // the first preview comes at 280 ms. Once due, later timers change nothing.
    const timer = setTimeout(() => setDue(true), STICKER_PREVIEW_DELAY);
    return () => clearTimeout(timer);
  }, [tile]);

  // Scroll events of inner elements don't bubble, so the window has to listen in the capture phase
  // to hear them. The list passes a new onHide at each render, and the cleanup takes the old
  // listeners away before new ones are added.
  useEffect(() => {
    const listening = new AbortController();
    for (const name of ['scroll', 'resize']) {
      window.addEventListener(name, onHide, { capture: true, passive: true, signal: listening.signal });
    }
    return () => listening.abort();
  }, [onHide]);

  if (!due) return null;
  // The picture's key makes a new one for each sticker, so nothing that was remembered about the
  // last one carries over.
  return createPortal(
    <div ref={refs.setFloating} className="vz-sticker-preview" style={floatingStyles} aria-hidden>
      <StickerPicture key={sticker.sticker_id} path={sticker.path} format={sticker.format} />
    </div>,
    floatingHost(),
  );
}
