import { ZERuv } from '@/framework/app/ZERuv';
import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';

/** What one user has folded away in one space. Without storage it lasts as long as the page. */
export class Folding {
  readonly #owner = `${ZERuv.loginInfo.uid || 'unknown'}_${ZERuv.shared.currentSpaceId || 'default'}`;
  /** Despite its name, the key lists the groups whose threads are folded. */
  readonly #groupsKey = `vz-thread-expanded-groups_${this.#owner}`;
  readonly #groups = readIds(this.#groupsKey);
  readonly #categories = new Map<string, boolean>();

  isCategoryFolded(id: string): boolean {
    const folded = this.#categories.get(id) ?? safeLocalStorage.getItem(this.#categoryKey(id)) === '1';
    this.#categories.set(id, folded);
    return folded;
  }

  toggleCategory(id: string): void {
    const folded = !this.isCategoryFolded(id);
    this.#categories.set(id, folded);
    if (folded) safeLocalStorage.setItem(this.#categoryKey(id), '1');
    else safeLocalStorage.removeItem(this.#categoryKey(id));
  }

  areThreadsFolded(groupNo: string): boolean {
    return this.#groups.has(groupNo);
  }

  toggleThreads(groupNo: string): void {
    if (!this.#groups.delete(groupNo)) this.#groups.add(groupNo);
    safeLocalStorage.setItem(this.#groupsKey, JSON.stringify([...this.#groups]));
  }

  #categoryKey(id: string): string {
    return `category_collapse_${this.#owner}_${id}`;
  }
}

function readIds(key: string): Set<unknown> {
  const stored = readStoredJson(safeLocalStorage, key);
  return new Set(Array.isArray(stored) ? stored : []);
}
