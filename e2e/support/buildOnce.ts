/*
 * Passes the build script's buildAll on as the default export.
 */
import { buildAll } from '../../scripts/lib/build.js';

export default buildAll;
