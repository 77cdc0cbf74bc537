import { useTranslation } from 'react-i18next';
import type { ProductMode } from '../../shared/session';
import brivanaMark from '../ui/assets/logo/brivana-tile.svg';
import brivanaWordmark from '../ui/assets/logo/brivana-wordmark.svg';
import brivanaWordmarkDark from '../ui/assets/logo/brivana-wordmark-dark.svg';
import orbeloMark from '../ui/assets/logo/orbelo-tile.svg';
import orbeloWordmark from '../ui/assets/logo/orbelo-wordmark.svg';
import orbeloWordmarkDark from '../ui/assets/logo/orbelo-wordmark-dark.svg';
import { cn } from '../ui/cn';
import styles from './Brand.module.css';

export type Brand = 'orbelo' | 'brivana';

export const BRAND_ASSETS = {
  orbelo: {
    name: 'Orbelo',
    wordmarkLight: orbeloWordmark,
    wordmarkDark: orbeloWordmarkDark,
    mark: orbeloMark,
    taglineKey: 'brand.taglineMeet',
  },
  brivana: {
    name: 'Brivana',
    wordmarkLight: brivanaWordmark,
    wordmarkDark: brivanaWordmarkDark,
    mark: brivanaMark,
    taglineKey: 'brand.taglineStudy',
  },
} as const;

/** Who chose studying sees the name of the study mode, whatever the build's edition. */
export function brandFor(productMode: ProductMode | undefined): Brand {
  return productMode === 'study' ? 'brivana' : 'orbelo';
}

/** Both themes' drawings are there; the style sheet shows one. */
export function BrandWordmark({
  brand = 'orbelo',
  className,
}: {
  brand?: Brand;
  className?: string;
}) {
  const { name, wordmarkLight, wordmarkDark } = BRAND_ASSETS[brand];
  return (
    <span className={styles.wordmark}>
      <img
        className={cn(styles.light, className)}
        src={wordmarkLight}
        alt={name}
        draggable={false}
      />
      <img className={cn(styles.dark, className)} src={wordmarkDark} alt={name} draggable={false} />
    </span>
  );
}

export function BrandLockup({ brand = 'orbelo' }: { brand?: Brand }) {
  const { t } = useTranslation();
  const { name, mark, taglineKey } = BRAND_ASSETS[brand];
  return (
    <div className={styles.lockup}>
      <span className={styles.tile}>
        <img src={mark} alt={name} draggable={false} />
      </span>
      <span className={styles.name}>
        <b>{name}</b>
        <span>{t(taglineKey)}</span>
      </span>
    </div>
  );
}
