/*
 * Shows plain text, code and JSON through SizedSource, behind a ContentGate that holds it back
 * until the content is there. CodeRenderer only picks the language; JsonRenderer gets its text
 * from a worker, already indented.
 */
import { getLanguageFromExtension } from '@/framework/format/codeLanguage';
import type { RendererProps } from '../renderer';
import { ContentGate } from '../states/ContentGate';
import { useFileContent, useText } from '../useFileContent';
import { SizedSource } from './SizedSource';
import { useJsonContent } from './useJsonContent';

export function TextRenderer({ file, language }: RendererProps & { language?: string }) {
  const content = useFileContent(file);
  const text = useText(content.bytes);
  return (
    <ContentGate file={file} content={content}>
      <SizedSource text={text === '\n' ? '' : text} size={content.size} language={language} />
    </ContentGate>
  );
}

export function CodeRenderer({ file }: RendererProps) {
  return <TextRenderer file={file} language={getLanguageFromExtension(file.extension)} />;
}

/**
 * The empty string only fills in until parsing ends, as the element is built before the gate
 * withholds it.
 */
export function JsonRenderer({ file }: RendererProps) {
  const content = useJsonContent(file, 'json');
  return (
    <ContentGate file={file} content={content}>
      <SizedSource text={content.parsed ?? ''} size={content.size} language="json" />
    </ContentGate>
  );
}
