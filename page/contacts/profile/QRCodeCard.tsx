import { QRCodeSVG } from 'qrcode.react';
import type { ReactNode } from 'react';
import { Spinner } from '@/framework/controls/Spinner';
import './QRCodeCard.css';

const QR_SIZE = 250;

interface QRCodeCardProps {
  avatar: ReactNode;
  name?: string;
  /** Names the code. */
  label: string;
  /** A spinner stands in the code's place until it is known. */
  text?: string;
  /** Lies over the code. */
  cover?: ReactNode;
  tip?: string;
}

/** The code of a person or a group, under its picture and name. It brings the QR library along. */
export function QRCodeCard({ avatar, name, label, text, cover, tip }: QRCodeCardProps) {
  return (
    <div className="vz-qrcode-card">
      <div className="vz-qrcode-card__owner">
        {avatar}
        <b>{name}</b>
      </div>
      {/* Readers expect black on white, in either theme. */}
      <div className="vz-qrcode-card__code" data-theme="light" aria-busy={text === undefined}>
        {text === undefined ? (
          <Spinner size="lg" />
        ) : (
          <QRCodeSVG value={text} size={QR_SIZE} level="M" aria-label={label} />
        )}
        {cover}
      </div>
      <p className="vz-qrcode-card__tip">{tip}</p>
    </div>
  );
}
