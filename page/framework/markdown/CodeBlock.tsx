/*
 * Draws a fenced code block with its language and a button that copies the code. The text to copy
 * is read from the HTML tree at the click, and not from the page.
 */
import { Copy } from 'lucide-react';
import { type ComponentProps, createContext, type MouseEvent, use, useState } from 'react';
import type { ExtraProps } from 'react-markdown';
import { copyToClipboard } from '../clipboard/copyToClipboard';
import { beginDeed } from '../controls/deed';
import { IconButton } from '../controls/IconButton';
import { toast } from '../controls/toast';
import { useI18n } from '../text/I18nProvider';
import { codeOf, languageOf } from './fencedCode';
import { htmlNodeText } from './htmlNodeText';

/** The text is still arriving, so its code may be half written. */
export const IsStreaming = createContext(false);

/**
 * There is no button while the text is still arriving or when `node` is missing. `use` may stand
 * behind such a condition, where `useContext` may not. One final line break is cut off: "a\n" is
 * copied as "a".
 */
export function CodeBlock({ node, children }: ComponentProps<'pre'> & ExtraProps) {
  const code = codeOf(node);
  return (
    <div className="vz-code">
      <div className="vz-code__head" data-language={code && languageOf(code)}>
        {node && !use(IsStreaming) && <CopyButton read={() => htmlNodeText(node).replace(/\n$/, '')} />}
      </div>
      <pre>{children}</pre>
    </div>
  );
}

function CopyButton({ read }: { read(): string }) {
  const { t } = useI18n();
  const [copying, setCopying] = useState(false);

  async function copy(event: MouseEvent) {
    // Keeps the click from handlers on the elements around the block.
    event.stopPropagation();
    // The button stays clickable while it copies, so this check is what turns a second click away.
    if (copying) return;
    setCopying(true);
    const complain = beginDeed('base.module.contextMenus.copyFailed');
    if (await copyToClipboard(read())) toast.success(t('base.message.markdown.copyCodeSuccess'));
    else complain(undefined, { tone: 'warning' });
    setCopying(false);
  }

  // Not `disabled`, which would drop the keyboard's focus.
  const label = t('base.message.markdown.copyCode');
  return <IconButton size="sm" icon={<Copy />} label={label} aria-disabled={copying || undefined} onClick={copy} />;
}
