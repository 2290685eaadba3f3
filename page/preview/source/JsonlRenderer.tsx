/*
 * Shows a JSON Lines file as a table or as indented code, under a bar with its counts and a switch
 * between the two. One answer from the worker behind useJsonContent holds both views, so changing
 * the mode parses nothing again. Until there is a record to show, ContentGate decides what is
 * drawn.
 */
import { useState } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { Segments } from '@/framework/controls/Segments';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { RendererProps } from '../renderer';
import { ContentGate } from '../states/ContentGate';
import { RendererState } from '../states/RendererState';
import { DataTable, TableFooter } from '../table/DataTable';
import { SizedSource } from './SizedSource';
import { useJsonContent } from './useJsonContent';

export function JsonlRenderer({ file }: RendererProps) {
  const { t } = useI18n();
  const [mode, setMode] = useState<'table' | 'code'>('table');
  const content = useJsonContent(file, 'jsonl');
  const { parsed } = content;

  // Also true of a file that was read but holds no record, such as one with only blank, invalid or
  // null lines. The gate then lets the empty message through; before that it shows loading,
  // failure or excess size.
  if (!parsed?.rowEnds.length) {
    return (
      <ContentGate file={file} content={content}>
        <RendererState type="empty" message={t('base.filePreview.jsonl.emptyOrInvalid')} />
      </ContentGate>
    );
  }

  // Lines are all that aren't blank, records only the valid ones other than null: {"a":1}, oops
  // and null make 3 lines and 1 record.
  const { hasTable, lineCount: lines, rowEnds } = parsed;
  return (
    <div className="vz-renderer">
      <div className="vz-renderer__bar">
        <Tag>JSONL</Tag>
        <CutText>{t('base.filePreview.jsonl.stats', { values: { lines, records: rowEnds.length } })}</CutText>
        <Segments
          ariaLabel={t('base.filePreview.view')}
          value={mode}
          onChange={setMode}
          options={[
            {
              value: 'table',
              label: t('base.filePreview.jsonl.table'),
              title: t(`base.filePreview.jsonl.${hasTable ? 'tableView' : 'cannotExtractTable'}`),
              disabled: !hasTable,
            },
            { value: 'code', label: t('base.filePreview.jsonl.code'), title: t('base.filePreview.jsonl.codeView') },
          ]}
        />
      </div>
      {mode === 'code' && <SizedSource text={parsed.code} size={content.size} language="json" />}
      {mode === 'table' && hasTable && (
        <>
          <DataTable label={file.name} table={parsed} />
          <TableFooter table={parsed} />
        </>
      )}
      {mode === 'table' && !hasTable && (
        <RendererState type="empty" message={t('base.filePreview.jsonl.cannotExtractStructure')}>
          <VZButton onClick={() => setMode('code')}>{t('base.filePreview.jsonl.switchToCode')}</VZButton>
        </RendererState>
      )}
    </div>
  );
}
