import { isSafeUrl } from '@/framework/format/security';
import type { LocationContent } from './locationContent';

/** The outside map page at the place. Empty when the build names no map page. */
export function mapAddress(
  { lng, lat, title, address }: Pick<LocationContent, 'lng' | 'lat' | 'title' | 'address'>,
  mapPage: string = import.meta.env.BUILD_MAP_URL ?? '',
): string {
  if (!isSafeUrl(mapPage)) return '';
  const within = (degrees: number, limit: number) => Math.min(Math.max(degrees, -limit), limit);
  const url = new URL(mapPage);
  url.search = `${new URLSearchParams({ [`1_800_460_${within(lng, 180)}_${within(lat, 90)}`]: '', title, address })}`;
  return url.href;
}
