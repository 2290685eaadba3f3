import './MarketCard.css';

const CARDS = [1, 2, 3, 4, 5, 6];

/** Grey cards in the place of a grid that is loading. A quick answer brings no flash. */
export function CardSkeletons({ label }: { label: string }) {
  return (
    <div className="vz-market-grid vz-card-skeletons" role="status" aria-label={label} aria-busy>
      {CARDS.map((card) => (
        <div key={card} className="vz-card-skeleton" aria-hidden>
          <span className="vz-card-skeleton__title" />
          <div className="vz-card-skeleton__tags">
            <span />
            <span />
            <span />
          </div>
          <span className="vz-card-skeleton__line" />
          <span className="vz-card-skeleton__line" />
        </div>
      ))}
    </div>
  );
}
