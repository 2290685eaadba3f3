import { type ComponentProps, type ReactNode, type Ref, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNearView } from '../controls/useNearView';
import { APIClient } from '../rest/apiClient';
import { isOwnAddress } from '../rest/webOrigin';
import { noteFailure } from './examinePicture';
import { FramedPicture } from './FramedPicture';
import type { Examined } from './lookAtPicture';
import { usePicture } from './usePicture';

export type Refusal = 'vector' | 'too-large';

interface PictureProps extends Omit<ComponentProps<'img'>, 'loading' | 'onError' | 'onLoad' | 'ref'> {
  ref?: Ref<HTMLImageElement>;
  src: string;
  alt: string;
  /** Loads only when it is scrolled near. */
  lazy?: boolean;
  /** Shows until the picture does. */
  placeholder?: string;
  /** Stands in the place of a picture that can't be shown, until it can. Otherwise the browser's sign does. */
  fallback?: ReactNode;
  /** Plain drawings count as pictures too: for avatars and icons. "all" leaves the others to a frame. */
  vectors?: boolean | 'all';
  /** The picture can't be loaded, or must not be drawn here. */
  onError?(refusal?: Refusal): void;
  /** In its own pixels, once it has loaded. */
  onMeasured?(size: { width: number; height: number }): void;
}

/** Without any address, the browser draws its sign for a broken picture. */
const CLEAR = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>')}`;

/** The same for all versions of one picture. */
const unversioned = (address: string) => address.replace(/(?<=[?&])v=\d+/, '');

/** A picture that a stranger may have made: every one that isn't the client's own. */
export function Picture({
  src,
  lazy = false,
  placeholder,
  fallback,
  vectors = false,
  onError,
  onMeasured,
  ...props
}: PictureProps) {
  const element = useRef<HTMLImageElement>(null);
  const near = useNearView(element, lazy);
  const picture = usePicture(near ? src : '');
  const drawn = picture && addressToDraw(picture, src, vectors !== false);
  const isFramed = !drawn && (picture?.kind === 'hidden' || (picture?.kind === 'vector' && vectors === 'all'));
  // Until the next one is there, an element keeps its picture. Of the same one, a new version may be long in coming.
  const [last, setLast] = useState<{ drawn: string; src: string }>();
  const mayBeThere = picture?.kind === 'away' || (picture?.kind === 'broken' && picture.isUnclear);
  const isOlder = last && last.src !== src && unversioned(last.src) === unversioned(src);
  const isKept = !picture || (mayBeThere && isOlder);
  const kind = drawn || isFramed || isKept ? undefined : picture?.kind;
  const tellFailure = useEffectEvent((refusal?: Refusal) => onError?.(refusal));

  // biome-ignore lint/correctness/useExhaustiveDependencies: two pictures in a row may fail in the same way
  useEffect(() => {
    if (kind === 'broken' || kind === 'away') tellFailure();
    else if (kind === 'too-large') tellFailure(kind);
    else if (kind === 'vector' || kind === 'plain-vector') tellFailure('vector');
  }, [kind, src]);

  if (isFramed) {
    const fail = (refusal?: Refusal) => noteFailure(src, picture, refusal);
    return <FramedPicture {...props} src={src} onError={fail} onMeasured={onMeasured} />;
  }
  if (kind && fallback !== undefined) return fallback;
  return (
    <img
      ref={element}
      {...props}
      alt={props.alt}
      src={drawn || (isKept && src && last?.drawn) || placeholder || (picture ? undefined : CLEAR)}
      onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
        if (!drawn) return;
        setLast({ drawn, src });
        onMeasured?.({ width: naturalWidth, height: naturalHeight });
      }}
      // The former picture may have been given back.
      onError={() => (drawn ? noteFailure(src, picture) : setLast(undefined))}
    />
  );
}

function addressToDraw(picture: Examined, address: string, vectors: boolean): string | undefined {
  if ('src' in picture) return picture.kind === 'bitmap' || vectors ? picture.src : undefined;
  // The service makes the avatars, and may keep them where scripts can't read them.
  const isOwn = picture.kind === 'hidden' && vectors && isOwnAddress(address, APIClient.shared.config.apiURL);
  return isOwn ? address : undefined;
}
