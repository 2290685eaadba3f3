/*
 * Draws one runtime report as two blocks: a list of facts about the machine and the installation,
 * and below it the health checks that healthChecksOf derives from the same report. The component
 * holds no state and fetches nothing.
 */
import { Cpu, FolderOpen, Globe, HardDrive, Monitor, Package, UsersRound } from 'lucide-react';
import { ClawHealthCheckItem } from '@/contacts/bots/ClawHealthCheckItem';
import { useI18n } from '@/framework/text/I18nProvider';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { formatAmount, healthChecksOf, MISSING } from './agentRules';

export function ClawOverviewTab({ runtime }: { runtime: JsonObject }) {
  const { t } = useI18n();
  // The second entry of a row is both its React key and the end of its text key, so it has to be
  // unique and needs a text under base.claw.overview. Disk space is worded here already: 12.34
  // becomes "12.3 GB", and a missing number becomes the dash.
  const configuration = [
    [Monitor, 'osVersion', runtime.os_version],
    [Cpu, 'arch', runtime.arch],
    [HardDrive, 'writableDiskSpace', formatAmount(runtime.disk_space_gb, 1, ' GB')],
    [FolderOpen, 'appDataDir', runtime.app_data_dir],
    [Package, 'clawVersion', runtime.claw_version],
    [Globe, 'adminUrl', runtime.admin_url],
    [UsersRound, 'teamName', runtime.team_name],
  ] as const;
  // Each half falls back by itself: with 2 agents alive and no total reported this reads "2/—".
  const agents = `${formatAmount(runtime.gateway_alive_agents)}/${formatAmount(runtime.gateway_total_agents)}`;

  return (
    <div className="vz-claw__page">
      <h3>{t('base.claw.overview.configInfo')}</h3>
      <dl className="vz-claw__facts">
        {configuration.map(([Icon, name, value]) => (
          <div key={name}>
            <dt>
              <Icon size={16} />
              {t(`base.claw.overview.${name}`)}
            </dt>
            <dd>{textOf(value) || MISSING}</dd>
          </div>
        ))}
      </dl>
      <div className="vz-claw__heading">
        <h3>{t('base.claw.overview.healthCheck')}</h3>
        <span className="vz-claw__note">{`${t('base.claw.overview.localEnvironment')} ${agents}`}</span>
      </div>
      <div className="vz-claw__checks">
        {healthChecksOf(runtime).map((check) => (
          <ClawHealthCheckItem key={check.label} {...check} />
        ))}
      </div>
    </div>
  );
}
