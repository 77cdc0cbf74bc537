import { WhenNear } from '../../ui/WhenNear';
import type { DirectoryEntry } from '../entries';
import { PersonEntry } from './PersonEntry';
import styles from './people.module.css';
import type { PeopleDirectory } from './usePeopleDirectory';

/** Fills whole rows of cards, whether they hold one, two, three or four. */
const PIECE = 24;
const ROW_PX = 34;
const CARD_PX = 50; // with its neighbours in the same row

/** Any number of people, of whom those near the screen are drawn. */
export function PersonEntries({
  entries,
  isCard = false,
  people,
  onEdit,
}: {
  entries: DirectoryEntry[];
  isCard?: boolean;
  people: PeopleDirectory;
  onEdit: (person: DirectoryEntry) => void;
}) {
  const starts = entries.flatMap((_, at) => (at % PIECE === 0 ? at : []));
  return starts.map((start) => {
    const piece = entries.slice(start, start + PIECE);
    return (
      <WhenNear key={start} height={piece.length * (isCard ? CARD_PX : ROW_PX)}>
        <ul className={isCard ? styles.cards : undefined}>
          {piece.map((person) => (
            <PersonEntry
              key={person.id}
              person={person}
              isCard={isCard}
              people={people}
              onEdit={onEdit}
            />
          ))}
        </ul>
      </WhenNear>
    );
  });
}
