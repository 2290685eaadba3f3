import { ArrowLeft, MessageSquareText, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';

interface PanelHeaderProps {
  title: string;
  back?: { label: string; onClick(): void };
  actions?: ReactNode;
  onClose(): void;
}

export function PanelHeader({ title, back, actions, onClose }: PanelHeaderProps) {
  const { t } = useI18n();
  return (
    <header className="vz-threads__head" data-desktop-chrome="header">
      {back && <IconButton className="vz-threads__back" icon={<ArrowLeft />} keepFocus {...back} />}
      <MessageSquareText className="vz-threads__icon" size={16} />
      <h2 className="vz-threads__title">
        <CutText>{title}</CutText>
      </h2>
      {actions}
      <IconButton icon={<X />} label={t('base.common.close')} tooltip={false} onClick={onClose} />
    </header>
  );
}
