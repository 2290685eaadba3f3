import type { Area } from './http/api';
import type { Service } from './service';

/** A service beside the chat that this process plays too. It lives in a folder of its own; the chat knows none. */
export interface OutsideService {
  routes?: Area;
  /** Its calls under "/__control/". */
  controlRoutes?: Area;
  /** Runs after the chat's sample data is there. */
  addSamples?(service: Service): void;
  /** Begins its own doings and returns their end. A reset ends them and begins them anew. */
  start?(service: Service): () => void;
}
