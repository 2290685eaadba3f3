/*
 * Runs the bridge setup once on loading, with the ambient `bridgeHost`.
 */
import type { BridgeHost } from '@platform/types';
import { exposeBridge } from './exposeBridge';

declare const bridgeHost: BridgeHost;

exposeBridge(bridgeHost);
