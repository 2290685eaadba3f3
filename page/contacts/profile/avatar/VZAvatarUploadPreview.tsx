import { useEffect, useState } from 'react';
import './VZAvatarUploadPreview.css';

/** Shows a picked file that will be uploaded without cropping. */
export function VZAvatarUploadPreview({ file }: { file: File }) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const objectAddress = URL.createObjectURL(file);
    setAddress(objectAddress);
    return () => URL.revokeObjectURL(objectAddress);
  }, [file]);
  return <div className="vz-avatar-preview">{address && <img src={address} alt={file.name} />}</div>;
}
