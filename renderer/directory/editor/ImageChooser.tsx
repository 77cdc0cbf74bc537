import type { RefObject } from 'react';

/** Opened by a click on it from elsewhere. */
export function ImageChooser({
  ref,
  onChoose,
}: {
  ref: RefObject<HTMLInputElement | null>;
  onChoose: (file: File | undefined) => void;
}) {
  return (
    <input
      ref={ref}
      type="file"
      accept="image/*"
      hidden
      onChange={({ target }) => {
        onChoose(target.files?.[0]);
        target.value = ''; // so that the same file can be chosen again
      }}
    />
  );
}
