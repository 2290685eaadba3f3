import type { ComponentType, ReactNode } from 'react';
import type { EndpointManager } from './endpointManager';
import type { SectionContext } from './slots';

interface RowOptions<Properties> {
  cell: ComponentType<Properties>;
  properties?: Properties;
  sort?: number;
  trackEvent?: string;
  trackProps?: Record<string, string | number | boolean | undefined>;
}

/** One row of a section. `new Row({ cell, properties })` checks that the two fit. */
export class Row<Properties extends object = object> {
  readonly cell: ComponentType<object>;
  readonly properties: object | undefined;
  readonly sort: number;
  readonly trackEvent: string | undefined;
  readonly trackProps: RowOptions<object>['trackProps'];

  constructor({ cell, properties, sort, trackEvent, trackProps }: RowOptions<Properties>) {
    // Rows of different cells share one list; the pair was checked on the way in.
    this.cell = cell as ComponentType<object>;
    this.properties = properties;
    this.sort = sort || 0;
    this.trackEvent = trackEvent;
    this.trackProps = trackProps;
  }
}

/** One section of a settings-like panel. */
export class SectionRecord {
  /** Keeps the rows' drafts and focus while sections above come and go. */
  readonly key: string | undefined;
  title: ReactNode;
  rows: Row[] | undefined;
  subtitle: ReactNode;

  constructor({
    key,
    title,
    rows,
    subtitle,
  }: { key?: string; title?: ReactNode; rows?: Row[]; subtitle?: ReactNode } = {}) {
    this.key = key;
    this.title = title;
    this.rows = rows;
    this.subtitle = subtitle;
  }

  sortRows(): Row[] {
    return this.rows?.sort((a, b) => a.sort - b.sort) ?? [];
  }
}

export type SectionFactory<Context = SectionContext> = (context: Context) => SectionRecord | undefined;

export class SectionManager {
  readonly #endpoints: EndpointManager;

  constructor(endpoints: EndpointManager) {
    this.#endpoints = endpoints;
  }

  register<Context>(category: string, sectionId: string, factory: SectionFactory<Context>, sort?: number): void {
    this.#endpoints.setMethod(`section-${sectionId}`, factory, { category, sort });
  }

  sections(category: string, context: SectionContext): SectionRecord[] {
    return this.#endpoints.invokes(category, context);
  }

  section(sectionId: string, context: SectionContext): SectionRecord | undefined {
    return this.#endpoints.invoke(`section-${sectionId}`, context);
  }
}
