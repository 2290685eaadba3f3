import type { Api } from '../http/api';
import { plainPage } from '../http/plainPage';

/** The pages that "Help and about" leads to. Without them these addresses would open the chat. */
export function productPageRoutes(api: Api): void {
  api.site.get('product-docs', ({ http }) => http.html(plainPage('Product manual', 'This service has no manual.')));
  api.site.get('changelog', ({ http }) => http.html(plainPage('Changelog', 'This service has no releases.')));
}
