// @vitest-environment node
import { expect, it } from 'vitest';
import { ImConnectAddressManager } from './imConnectAddressManager';

it('tries each address that the service names, then asks anew and stays with the old ones without an answer', async () => {
  const silence = new Promise<string[]>(() => {});
  // In turn: nothing known yet, two addresses, then a failure, an empty answer and a silence that
  // each leave a and b in use, and last a new address.
  const answers = [[], ['a', 'b'], new Error('unreachable'), [], silence, ['moved']];
  const manager = new ImConnectAddressManager(async () => {
    const answer = answers.shift() ?? [];
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const delivered: string[] = [];
  for (let attempt = 0; attempt < 11; attempt++) {
    const asked = manager.connectAddrCallback((address) => delivered.push(address));
    // Whoever gets no answer begins another attempt.
    await Promise.race([asked, new Promise((resolve) => setTimeout(resolve))]);
    manager.rotateAfterDisconnect();
    // The second call must change nothing, or b would be skipped: one delivery allows one
    // rotation.
    manager.rotateAfterDisconnect();
  }
  expect(delivered).toEqual(['a', 'b', 'a', 'b', 'a', 'b', 'a', 'b', 'moved']);
});
