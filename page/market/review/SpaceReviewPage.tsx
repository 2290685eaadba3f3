/*
 * Shows the review queue to whoever opens the page, and puts the policy section above it only
 * while `SpaceRoleVM` reports a reviewer.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { MarketPage } from '../parts/MarketPage';
import { PolicySection } from './PolicySection';
import { ReviewQueue } from './ReviewQueue';
import { SpaceRoleVM } from './SpaceRoleVM';
import './review.css';

/** "Publication management": what a space's owners and admins decide. */
export function SpaceReviewPage() {
  const { t } = useI18n();
  const { isReviewer } = useViewModel(() => new SpaceRoleVM());
  return (
    <MarketPage title={t('skillMarket.review.orgTab')}>
      {isReviewer && <PolicySection />}
      <ReviewQueue />
    </MarketPage>
  );
}
