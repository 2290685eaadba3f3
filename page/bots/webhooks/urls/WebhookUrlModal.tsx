/*
 * Shows the addresses of one webhook in a dialog: the general address on top, and below it a tab
 * for each adapter with instructions. buildAdapterTabs turns the response into absolute addresses,
 * and one Secrets record from useSecrets is handed to all parts, so a single toggle reveals or
 * masks them together and a copy marks the buttons of its key. Without a general address there are
 * no tabs, and the dialog holds just a notice.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { resolveWebOrigin } from '@/framework/rest/webOrigin';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import type { WebhookPushUrls } from '@/im/sources/incomingWebhookService';
import { AdapterExample } from './AdapterExample';
import { type AdapterTab, buildAdapterTabs, isKnownAdapter } from './pushUrls';
import { CopyButton, SecretValue } from './SecretValue';
import { type Secrets, useSecrets } from './useSecrets';
import './WebhookUrlModal.css';

/** A webhook's addresses, which only a deliberate click closes. */
export function WebhookUrlModal({ response, onClose }: { response: WebhookPushUrls; onClose(): void }) {
  const { t } = useI18n();
  const secrets = useSecrets(response.token);
  const apiBase = ZERuv.apiClient.config.apiURL;
  const tabs = buildAdapterTabs(response, { apiBase, origin: resolveWebOrigin(location.origin, apiBase) });
  // The list is either empty or starts with the general address, so an undefined native means that
  // there is nothing to show or to lose.
  const [native] = tabs;
  // Matches the first tab whenever there are tabs. For an empty list the lookup below finds
  // nothing, and the whole section is left out.
  const [selectedKey, select] = useState('native');
  const selected = tabs.find(({ key }) => key === selectedKey);
  const examples = t('base.channelWebhook.url.example.title');
  // They can't be asked for again, so whatever else takes them away asks first.
  useUnfinishedWork({ name: 'base.leaving.form', isUnfinished: () => native !== undefined });

  // The panel is keyed by the selected tab, so a switch mounts a new one, and steps unfolded in
  // one tab don't stay unfolded in the next.
  return (
    <VZModal
      visible
      size="lg"
      className="vz-webhook-dialog"
      title={t('base.channelWebhook.url.title')}
      options={{ closeOnEsc: false, maskClosable: false }}
      footer={
        <VZButton variant="primary" onClick={onClose}>
          {t('base.channelWebhook.url.done')}
        </VZButton>
      }
      onCancel={onClose}
    >
      <Notice tone="warning">
        {t(native ? 'base.channelWebhook.url.onceWarning' : 'base.channelWebhook.url.empty')}
      </Notice>
      {native && selected && (
        <>
          <h3 className="vz-push-urls__heading">{t('base.channelWebhook.url.address')}</h3>
          <GeneralAddress url={native.url} secrets={secrets} />
          <h3 className="vz-push-urls__heading">{examples}</h3>
          <Tabs
            className="vz-push-urls__tabs"
            ariaLabel={examples}
            tabs={tabs.map((tab) => ({ value: tab.key, label: brandOf(tab) }))}
            value={selected.key}
            onSelect={select}
          />
          <div key={selected.key} className="vz-push-urls__panel" role="tabpanel" aria-label={titleOf(selected)}>
            <AdapterExample tab={selected} secrets={secrets} />
          </div>
        </>
      )}
    </VZModal>
  );
}

function GeneralAddress({ url, secrets }: { url: string; secrets: Secrets }) {
  const { t } = useI18n();
  // Shared by the address, which is itself a button, and the copy button beside it, so a click on
  // either shows the check mark. It differs from 'example:native', the key of the command in the
  // native tab, which therefore stays unmarked.
  const copyKey = 'url:native';
  return (
    <div className="vz-push-urls__line">
      <button type="button" className="vz-push-urls__address" onClick={() => void secrets.copy(copyKey, url)}>
        <SecretValue secrets={secrets} value={url} />
      </button>
      <IconButton
        icon={secrets.revealed ? <EyeOff /> : <Eye />}
        label={t(secrets.revealed ? 'base.channelWebhook.url.hide' : 'base.channelWebhook.url.show')}
        onClick={secrets.toggleRevealed}
      />
      <CopyButton secrets={secrets} copyKey={copyKey} value={url} />
    </div>
  );
}

function brandOf(tab: AdapterTab): string {
  const { key } = tab;
  // There is no brand text for a key that only the service knows, so its title has to do. A known
  // adapter keeps its brand here even when the service sent an example with a title of its own.
  if (!isKnownAdapter(key)) return titleOf(tab);
  return t(key === 'native' ? 'base.channelWebhook.url.native' : `base.channelWebhook.url.brand.${key}`);
}

function titleOf({ key, example }: AdapterTab): string {
  // An empty title counts as none: 'gitlab' then gets its translated title, and an unknown key
  // such as 'extra' is shown as it is.
  return example?.title || (isKnownAdapter(key) ? t(`base.channelWebhook.url.${key}`) : key);
}
