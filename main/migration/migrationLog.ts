/**
 * What the migration needs of a logger; `console` fits it as it is.
 */
export interface MigrationLog {
  info(message: string): void;
  warn(message: string): void;
  error(message: string, error: unknown): void;
}
