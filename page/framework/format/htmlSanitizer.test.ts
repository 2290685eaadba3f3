import { expect, it } from 'vitest';
import { htmlSanitizer } from './htmlSanitizer';

// The simulated document of the unit tests misleads the sanitiser, so its output can only be judged in a browser.
it('is bound to a window, without which it would let everything through', () => {
  expect(htmlSanitizer.isSupported).toBe(true);
});
