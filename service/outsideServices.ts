import { botService } from './bots/botService';
import type { OutsideService } from './outsideService';

/** A new one is a folder and a line here. */
export const OUTSIDE_SERVICES: OutsideService[] = [botService];
