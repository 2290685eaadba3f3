/*
 * Shows a connector's setup text in one of two forms and copies it. The chosen tab and the quick
 * start determine the snippet, which is displayed in pieces so that some can be highlighted.
 */
import { Copy } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { McpQuickStart } from '../records';
import { buildSnippet, type SnippetKind, splitAtMarkers } from './snippets';

interface QuickAccessProps {
  quickStart: McpQuickStart;
  mcpId: string;
}

/** What adds a connector to one's own agent, to copy. */
export function QuickAccess({ quickStart, mcpId }: QuickAccessProps) {
  const { t } = useI18n();
  const [kind, setKind] = useState<SnippetKind>('prompt');
  // Rebuilt only when the tab changes or another `quickStart` object arrives.
  const snippet = useMemo(() => buildSnippet(kind, quickStart), [kind, quickStart]);

  // Copies the whole snippet string, not the pieces on display. Only a successful copy is tracked,
  // with the chosen tab as its format.
  async function copy() {
    if (!(await copyWithToast(snippet, 'mcp.detail.copied', 'mcp.detail.copyFailed'))) return;
    const properties = { object_id: mcpId, mcp_id: mcpId, format: kind };
    Zoz.shared.track('market_mcp_connect_prompt_copied', properties);
  }

  // Pieces at odd places are highlighted: of three, 0 and 2 are plain and 1 is marked. This relies
  // on splitAtMarkers alternating and starting with a plain piece, even an empty one.
  return (
    <div className="vz-quick-access">
      <div className="vz-quick-access__head">
        <Tabs<SnippetKind>
          ariaLabel={t('mcp.detail.quickAccess')}
          tabs={[
            { value: 'prompt', label: t('mcp.detail.qsTab.prompt') },
            { value: 'json', label: t('mcp.detail.qsTab.json') },
          ]}
          value={kind}
          onSelect={setKind}
        />
        <VZButton size="sm" variant="ghost" icon={<Copy />} onClick={copy}>
          {t('mcp.detail.copy')}
        </VZButton>
      </div>
      <pre className="vz-quick-access__snippet">
        {splitAtMarkers(snippet).map((text, place) =>
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other name
          place % 2 === 1 ? <mark key={place}>{text}</mark> : text,
        )}
      </pre>
      <p className="vz-quick-access__hint">{t('mcp.detail.tokenHint')}</p>
    </div>
  );
}
