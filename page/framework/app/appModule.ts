/** A feature of the page. */
export interface AppModule {
  id(): string;
  /** Registers what the feature contributes. It runs before the application has started. */
  init(): void;
}

export class ModuleManager {
  static readonly shared = new ModuleManager();

  readonly #modules = new Map<string, AppModule>();

  /** Keeps the module, in place of an earlier one of the same id, and initialises it at once. */
  register(module: AppModule): void {
    this.#modules.set(module.id(), module);
    module.init();
  }

  get(id: string): AppModule {
    const module = this.#modules.get(id);
    if (!module) throw new Error(`Module not found: ${id}`);
    return module;
  }
}
