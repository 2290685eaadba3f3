/*
 * Renders the instructions for one adapter tab. An explanation from the service comes first;
 * without one, the tab gets a curl command, a list of steps or a short note, depending on its key.
 * The same Secrets record goes to each layout: it decides whether the text on screen is masked,
 * while the copy buttons are handed the real value.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { type AdapterTab, buildWebhookCurlExample, type WebhookAdapterExample } from './pushUrls';
import { CopyButton, SecretValue } from './SecretValue';
import type { Secrets } from './useSecrets';

interface ExampleProps {
  tab: AdapterTab;
  secrets: Secrets;
}

/** How to use one adapter: as the service tells it, else as the client knows it. */
export function AdapterExample({ tab, secrets }: ExampleProps) {
  const { t } = useI18n();
  // Has to stay the first check. A tab with an example may have any string as its key, and only
  // without one is the key known to be a KnownAdapter, on which the text keys below depend.
  if (tab.example) return <ServerExample tab={tab} secrets={secrets} example={tab.example} />;
  if (tab.key === 'native' || tab.key === 'wecom') return <CurlExample tab={tab} secrets={secrets} format={tab.key} />;
  if (tab.key === 'github') {
    return (
      <>
        <p className="vz-push-urls__note">{t('base.channelWebhook.url.example.github.intro')}</p>
        <Address tab={tab} secrets={secrets} />
        <Steps steps={([1, 2, 3] as const).map((step) => t(`base.channelWebhook.url.example.github.step${step}`))} />
      </>
    );
  }
  // Left for gitlab, feishu and multica when the service explains nothing about them.
  return (
    <>
      <Address tab={tab} secrets={secrets} />
      <p className="vz-push-urls__note">{t(`base.channelWebhook.url.example.${tab.key}.note`)}</p>
    </>
  );
}

function CurlExample({ tab, secrets, format }: ExampleProps & { format: 'native' | 'wecom' }) {
  const { t } = useI18n();
  const commandFor = (url: string) =>
    buildWebhookCurlExample(format, url, t(`base.channelWebhook.url.example.${format}.sample`));
  // Built from the real address, for the copy button and the revealed tooltip. The command on
  // screen is built separately from the shown address, so while masked it carries the mask inside
  // its quotes.
  const command = commandFor(tab.url);
  return (
    <>
      <pre className="vz-push-urls__value" title={secrets.revealed ? command : undefined}>
        {commandFor(secrets.shown(tab.url))}
      </pre>
      <div className="vz-push-urls__line">
        <p className="vz-push-urls__note">{t(`base.channelWebhook.url.example.${format}.note`)}</p>
        <CopyButton
          secrets={secrets}
          copyKey={`example:${tab.key}`}
          value={command}
          label={t('base.channelWebhook.url.example.copy')}
        />
      </div>
    </>
  );
}

function ServerExample({ tab, secrets, example }: ExampleProps & { example: WebhookAdapterExample }) {
  const { t } = useI18n();
  const { description, steps, header } = example;
  // Each part is left out when the service gave nothing for it. The token gets its own line only
  // if the header carries it and the response had one; its copy key starts with 'authtoken:' so
  // that its check mark stays apart from that of the address in the same tab.
  return (
    <>
      {description && <p className="vz-push-urls__note">{secrets.shownText(description)}</p>}
      <Address tab={tab} secrets={secrets} />
      {steps.length > 0 && <Steps steps={steps.map(secrets.shownText)} />}
      {header && (
        <p className="vz-push-urls__note">
          {t('base.channelWebhook.url.example.auth.headerHint', { values: { header: header.name } })}
        </p>
      )}
      {header?.holdsToken && secrets.token && (
        <div className="vz-push-urls__line">
          <SecretValue secrets={secrets} value={secrets.token} />
          <CopyButton secrets={secrets} copyKey={`authtoken:${tab.key}`} value={secrets.token} />
        </div>
      )}
    </>
  );
}

/**
 * Uses the same form of copy key as CurlExample. That causes no clash, since a tab renders either
 * the command or this line.
 */
function Address({ tab, secrets }: ExampleProps) {
  const { t } = useI18n();
  return (
    <div className="vz-push-urls__line">
      <SecretValue secrets={secrets} value={tab.url} />
      <CopyButton
        secrets={secrets}
        copyKey={`example:${tab.key}`}
        value={tab.url}
        label={t('base.channelWebhook.url.copy')}
      />
    </div>
  );
}

/**
 * Expects texts that are ready to show: ServerExample hides the token in them before it passes
 * them on.
 */
function Steps({ steps }: { steps: string[] }) {
  const { t } = useI18n();
  return (
    <details className="vz-push-urls__steps">
      <summary>{t('base.channelWebhook.url.example.stepsTitle')}</summary>
      <ol>
        {steps.map((step, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a step is known by its number, and two may read the same
          <li key={index}>{step}</li>
        ))}
      </ol>
    </details>
  );
}
