import { type CSSProperties, useState } from 'react';
import type { Size } from './fitSize';
import './pictureGround.css';

/** What a picture gets once it has loaded, so that a dark drawing without a ground of its own shows in the dark theme. */
export function usePictureGround() {
  const [ratio, setRatio] = useState<number>();
  const style = { '--ratio': ratio } as CSSProperties;
  return {
    ground: ratio ? { className: 'vz-picture-ground', style } : undefined,
    measureGround: ({ width, height }: Size) => setRatio(width / height),
  };
}
