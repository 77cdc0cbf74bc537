import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import './directory.css';

export function RelationTypesPage() {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  const { value, error } = useLoaded(
    'relation types',
    () => invoke('relationTypes:list', {}),
    nothing,
  );
  return (
    <div className="page directory">
      <Button variant="ghost" size="sm" className="directory-back" onClick={openSettings}>
        {t('relations.types.backToSettings')}
      </Button>
      <h1>{t('nav.relationTypes')}</h1>
      {error && <FailureLine of={error} />}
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
