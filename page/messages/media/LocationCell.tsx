/*
 * Draws a shared place as a card: its name, linked to a map when an address for one can be made,
 * its address as the note below, and a picture when one resolves.
 */
import { MapPin } from 'lucide-react';
import { Picture } from '@/framework/pictures/Picture';
import { CardHead, CardIcon, MessageCard } from '../cards/MessageCard';
import type { CellProps } from '../contracts';
import { resolveFileUrl } from '../files/fileUrls';
import { MessageBase } from '../frame/MessageBase';
import type { LocationContent } from './locationContent';
import { mapAddress } from './mapAddress';
import './media.css';

export function LocationCell({ message, context }: CellProps) {
  const place = message.content as LocationContent;
  // An empty title falls through to the digest. The name serves both as the title and as the
  // card's label for screen readers.
  const name = place.title || place.conversationDigest;
  // Without a map address the name stays plain text.
  const map = mapAddress(place);
  const picture = resolveFileUrl(place.img);
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard aria-label={name}>
        <CardHead
          icon={<CardIcon icon={MapPin} />}
          title={
            map ? (
              <a className="vz-card__opener" href={map} target="_blank" rel="noopener noreferrer">
                {name}
              </a>
            ) : (
              name
            )
          }
          note={place.address}
        />
        {picture && <Picture className="vz-location-map" src={picture} alt="" decoding="async" />}
      </MessageCard>
    </MessageBase>
  );
}
