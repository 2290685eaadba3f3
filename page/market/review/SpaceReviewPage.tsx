import { useI18n } from '@/framework/text/I18nProvider';
import { MarketPage } from '../parts/MarketPage';
import { PolicySection } from './PolicySection';
import { ReviewQueue } from './ReviewQueue';
import { useSpaceRole } from './useSpaceRole';
import './review.css';

/** "Publication management": what a space's owners and admins decide. */
export function SpaceReviewPage() {
  const { t } = useI18n();
  const { isReviewer } = useSpaceRole();
  return (
    <MarketPage title={t('skillMarket.review.orgTab')}>
      {isReviewer && <PolicySection />}
      <ReviewQueue />
    </MarketPage>
  );
}
