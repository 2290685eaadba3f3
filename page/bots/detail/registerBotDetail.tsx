/*
 * Registers the bot profile dialog as an endpoint, with its code in a separate import.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { lateDialog } from '@/framework/late/lateDialog';

const BotDetailModal = lateDialog(() => import('./BotDetailModal').then((code) => code.BotDetailModal));

/**
 * The key gives each uid a fresh dialog with its own view model.
 */
export function registerBotDetail(): void {
  ZERuv.endpoints.registerBotDetail((param) => <BotDetailModal key={param.uid} {...param} />);
}
