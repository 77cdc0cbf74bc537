import { Tabs as Primitive } from 'radix-ui';
import { type ReactNode, useRef } from 'react';

export interface Tab<Id extends string> {
  id: Id;
  label: string;
  /** Stands beside the label when it is above 0. */
  count?: number;
}

/** The pages of one thing. `children` is the current one. */
export function Tabs<Id extends string>({
  label,
  tabs,
  active,
  onChange,
  children,
}: {
  label: string;
  tabs: Tab<Id>[];
  active: Id;
  onChange: (id: Id) => void;
  children: ReactNode;
}) {
  const bar = useRef<HTMLDivElement>(null);
  return (
    <Primitive.Root
      value={active}
      onValueChange={(id) => {
        onChange(id as Id);
        // Another page begins at its top.
        if (bar.current && bar.current.getBoundingClientRect().top < 0) {
          bar.current.scrollIntoView({ block: 'start' });
        }
      }}
    >
      <Primitive.List ref={bar} className="tabs" aria-label={label}>
        {tabs.map(({ id, label, count = 0 }) => (
          <Primitive.Trigger key={id} value={id}>
            <span className="sentence">{label}</span>
            {count > 0 && <small>{count}</small>}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      <Primitive.Content value={active} tabIndex={-1}>
        {children}
      </Primitive.Content>
    </Primitive.Root>
  );
}
