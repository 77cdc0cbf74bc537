import { useId } from 'react';
import type { PropertyField, RelationProperties } from '../../../shared/relations';
import { Input, Label, Textarea } from '../../ui/fields';
import styles from './relations.module.css';

/** What a type of relation asks for. Values that it doesn't ask for stay as they are. */
export function RelationPropertyForm({
  fields,
  values,
  onChange,
}: {
  fields: PropertyField[];
  values: RelationProperties;
  onChange: (values: RelationProperties) => void;
}) {
  const id = useId();
  return (
    <div className={styles.properties}>
      {fields.map(({ key, label, type, placeholder }) => {
        const control = {
          id: id + key,
          placeholder,
          maxLength: 4096,
          value: values[key] ?? '',
          onChange: ({ target }: { target: { value: string } }) =>
            onChange({ ...values, [key]: target.value }),
        };
        return (
          <div key={key} className="field" data-type={type}>
            <Label htmlFor={control.id}>{label}</Label>
            {type === 'longtext' ? (
              <Textarea rows={3} {...control} />
            ) : (
              <Input type={type} {...control} />
            )}
          </div>
        );
      })}
    </div>
  );
}
