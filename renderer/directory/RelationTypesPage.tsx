import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { useLoaded } from '../data/useLoaded';
import { Button } from '../ui/Button';
import { ErrorLine } from '../ui/messages';
import './directory.css';

export function RelationTypesPage({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation();
  const { value, error } = useLoaded('relation types', () => invoke('relationTypes:list', {}));
  return (
    <div className="page directory">
      <Button variant="ghost" size="sm" className="directory-back" onClick={onBack}>
        {t('relations.types.backToSettings')}
      </Button>
      <h1>{t('nav.relationTypes')}</h1>
      {error && <ErrorLine>{error}</ErrorLine>}
      <dl className="relation-types">
        {value?.relationTypes.map((type) => (
          <div key={type.id}>
            <dt>{type.name}</dt>
            <dd>
              {type.forwardVerb}
              {!type.symmetric && ` · ${t('relations.inverse', { verb: type.inverseVerb })}`}
            </dd>
          </div>
        ))}
      </dl>
    </div>
  );
}
