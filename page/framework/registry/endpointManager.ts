/** One contribution to an extension point. */
export interface Endpoint {
  sid: string;
  /** The registry is untyped: caller and contributor agree on parameter and result, mostly in `EndpointCommon`. */
  handler: (param: never) => unknown;
  /** Endpoints of one category are listed together; the empty text means none. */
  category: string;
  sort: number;
}

/** The registry through which features meet without calling each other. */
export class EndpointManager {
  static readonly shared = new EndpointManager();

  readonly #bySid = new Map<string, Endpoint>();
  /** The lists are sorted, and replaced rather than changed, so a handler may register while one is walked. */
  readonly #byCategory = new Map<string, readonly Endpoint[]>();

  /** Replaces an endpoint of the same sid, and goes behind all others of the same sort. */
  register(endpoint: Endpoint): void {
    const { sid, category } = endpoint;
    this.#bySid.set(sid, endpoint);
    if (!category) return;
    const others = this.#byCategory.get(category)?.filter((other) => other.sid !== sid) ?? [];
    this.#byCategory.set(
      category,
      [...others, endpoint].sort((a, b) => a.sort - b.sort),
    );
  }

  setMethod(sid: string, handler: Endpoint['handler'], options: { category?: string; sort?: number } = {}): void {
    this.register({ sid, handler, category: options.category ?? '', sort: options.sort || 0 });
  }

  removeMethod(sid: string): void {
    this.#bySid.delete(sid);
    for (const [category, endpoints] of this.#byCategory) {
      this.#byCategory.set(
        category,
        endpoints.filter((endpoint) => endpoint.sid !== sid),
      );
    }
  }

  get(sid: string): Endpoint | undefined {
    return this.#bySid.get(sid);
  }

  getWithCategory(category: string): readonly Endpoint[] | undefined {
    return this.#byCategory.get(category);
  }

  invoke<Result = unknown>(sid: string, param?: unknown): Result | undefined {
    return this.#bySid.get(sid)?.handler(param as never) as Result | undefined;
  }

  /** The results of a category in ascending sort, without the empty ones. */
  invokes<Result = unknown>(category: string, param?: unknown): Result[] {
    return this.invokesWithSid<Result>(category, param).map(({ result }) => result);
  }

  invokesWithSid<Result>(category: string, param?: unknown): { sid: string; result: Result }[] {
    return (this.#byCategory.get(category) ?? [])
      .map(({ sid, handler }) => ({ sid, result: handler(param as never) as Result }))
      .filter(({ result }) => result);
  }

  /** Empties the registry, for a test that starts the application anew. */
  clear(): void {
    this.#bySid.clear();
    this.#byCategory.clear();
  }
}
