import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';

export const OWNER_ONLY = 0o600;

export function makePrivateFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 });
}

export const unfinishedPath = (path: string) => `${path}.unfinished`;

/** Whenever the process dies, the file holds either its old or its new content. */
export function writeAtomically(path: string, content: string | Uint8Array): void {
  writeFileSync(unfinishedPath(path), content, { mode: OWNER_ONLY, flush: true });
  renameSync(unfinishedPath(path), path);
}

/** Moves a file to a name that nothing else has, and returns that name. */
export function setAside(path: string): string {
  let number = 1;
  while (existsSync(`${path}.broken-${number}`)) number++;
  renameSync(path, `${path}.broken-${number}`);
  return `${path}.broken-${number}`;
}
