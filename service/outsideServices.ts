import { botService } from './bots/botService';
import { mailService } from './mail/mailService';
import { marketService } from './market/marketService';
import type { OutsideService } from './outsideService';
import { summaryService } from './summary/summaryService';

/** A new one is a folder and a line here. */
export const OUTSIDE_SERVICES: OutsideService[] = [botService, summaryService, mailService, marketService];
