import type { ReactNode } from 'react';
import { useI18n } from '../text/I18nProvider';

/** The examples carry their own words, which keeps them out of the product's dictionaries. */
export function useSay(): (chinese: string, english: string) => string {
  const { locale } = useI18n();
  return (chinese, english) => (locale === 'zh-CN' ? chinese : english);
}

export function Sample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="vz-examples__sample">
      <h2 className="vz-examples__title">{title}</h2>
      {children}
    </section>
  );
}

export function Line({ children }: { children: ReactNode }) {
  return <div className="vz-examples__line">{children}</div>;
}

/** Stands in for a request. */
export function shortWait(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 1200));
}
