/*
 * Loads the sample market, skills before the experts that refer to them, and lets one space
 * approve its requests automatically.
 */
import { SAMPLE_SPACES } from '../../sample/sampleIds';
import type { Service } from '../../service';
import { setPolicy } from '../reviews';
import { addConnectors } from './connectors';
import { addExperts } from './experts';
import { addSkills } from './skills';

export function addMarketSamples(service: Service): void {
  setPolicy(service, SAMPLE_SPACES.blueLab, true);
  addSkills(service);
  addConnectors(service);
  addExperts(service);
}
