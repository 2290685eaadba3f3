/*
 * Prints every upward import it finds and exits with 1 if there are any.
 */
import { findUpwardImports, readPageFiles } from './lib/floors.js';

const faults = findUpwardImports(readPageFiles());
for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
