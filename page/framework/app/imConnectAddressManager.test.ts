// @vitest-environment node
import { expect, it } from 'vitest';
import { ImConnectAddressManager } from './imConnectAddressManager';

it('asks until it has addresses, then moves on once for each address that was tried', async () => {
  const answers = [[], ['a', 'b', 'c']];
  const manager = new ImConnectAddressManager(async () => answers.shift() ?? ['asked again']);
  const delivered: string[] = [];
  for (let attempt = 0; attempt < 5; attempt++) {
    await manager.connectAddrCallback((address) => delivered.push(address));
    manager.rotateAfterDisconnect();
    manager.rotateAfterDisconnect();
  }
  expect(delivered).toEqual(['a', 'b', 'c', 'a']);
});
