import { useEffect, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Picture } from '@/framework/pictures/Picture';
import './VZAvatarUploadPreview.css';

interface VZAvatarUploadPreviewProps {
  file: File;
  /** A "bot" has the outline that avatars have in lists. */
  shape?: 'circle' | 'bot';
  /** Pixels. */
  size?: number;
}

/** Shows a picked file as it will be uploaded. */
export function VZAvatarUploadPreview({ file, shape = 'circle', size }: VZAvatarUploadPreviewProps) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const objectAddress = URL.createObjectURL(file);
    setAddress(objectAddress);
    return () => URL.revokeObjectURL(objectAddress);
  }, [file]);
  return (
    <div
      className={classNames('vz-avatar-preview', shape === 'bot' && 'vz-avatar-preview--bot')}
      style={{ width: size }}
    >
      {address && <Picture src={address} alt={file.name} />}
    </div>
  );
}
