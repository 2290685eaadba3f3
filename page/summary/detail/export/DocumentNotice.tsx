import { t } from '@/framework/text/i18n';

interface DocumentNoticeProps {
  url: string;
  /** Where the link may not lead to the document, its address can at least be copied. */
  showsAddress: boolean;
  onOpen?: () => void;
}

/** The way to a document that was made but not shown. */
export function DocumentNotice({ url, showsAddress, onOpen }: DocumentNoticeProps) {
  return (
    <>
      <a
        href={url}
        target="_blank"
        rel="noopener noreferrer"
        className="vz-link"
        onClick={(event) => {
          if (!onOpen) return;
          event.preventDefault();
          onOpen();
        }}
      >
        {t('summary.detail.convertDocLink')}
      </a>
      {showsAddress && <div>{url}</div>}
    </>
  );
}
