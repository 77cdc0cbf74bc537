import { type ComponentProps, type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import type { LanguageCode } from '../../../shared/settings';
import { Label } from '../../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import { useRecording } from '../context';

interface Option {
  value: string;
  label: string;
}

type Trigger = Pick<ComponentProps<typeof SelectTrigger>, 'id' | 'aria-label' | 'title'>;

/** A list to choose one of; `placeholder` stands there while none is chosen. */
export function OptionSelect({
  value,
  options,
  placeholder,
  disabled,
  onChange,
  ...trigger
}: Trigger & {
  value: string;
  options: Option[];
  placeholder?: string;
  disabled?: boolean;
  onChange: (value: string) => void;
}) {
  return (
    <Select value={value} disabled={disabled || options.length === 0} onValueChange={onChange}>
      <SelectTrigger size="sm" {...trigger}>
        <SelectValue placeholder={placeholder && <span className="sentence">{placeholder}</span>} />
      </SelectTrigger>
      <SelectContent>
        {options.map(({ value: id, label }) => (
          <SelectItem key={id} value={id}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}

export function MicrophoneSelect(props: Trigger & { disabled?: boolean }) {
  const { t } = useTranslation();
  const { devices, selectedDeviceId, setSelectedDeviceId } = useRecording();
  // Before the user has allowed the microphone, one without an id stands for them all.
  const options = devices
    .filter(({ deviceId }) => deviceId)
    .map(({ deviceId, label }) => ({ value: deviceId, label }));
  return (
    <OptionSelect
      value={selectedDeviceId ?? ''}
      options={options}
      placeholder={t('recording.noDevices')}
      onChange={setSelectedDeviceId}
      {...props}
    />
  );
}

export function LanguageSelect({
  value,
  codes,
  onChange,
  ...props
}: Trigger & {
  value: LanguageCode;
  codes: LanguageCode[];
  disabled?: boolean;
  onChange: (code: LanguageCode) => void;
}) {
  const { t } = useTranslation();
  return (
    <OptionSelect
      value={value}
      options={codes.map((code) => ({ value: code, label: t(`lang.${code}`) }))}
      onChange={(code) => onChange(code as LanguageCode)}
      {...props}
    />
  );
}

/** A control with its label above. */
export function Field({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>{label}</Label>
      {children(id)}
    </div>
  );
}
