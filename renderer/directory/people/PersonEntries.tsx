import { InPieces } from '../../ui/WhenNear';
import type { DirectoryEntry } from '../entries';
import { PersonEntry } from './PersonEntry';
import styles from './people.module.css';
import type { PeopleDirectory } from './usePeopleDirectory';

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
  return (
    <InPieces items={entries} height={isCard ? CARD_PX : ROW_PX}>
      {(piece) => (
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
      )}
    </InPieces>
  );
}
