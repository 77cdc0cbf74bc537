import { useTranslation } from 'react-i18next';
import { Icon } from '../ui/Icon';
import { USE_CASES, type UseCase } from './answers';
import { Step } from './Step';
import styles from './setup.module.css';

export function UsecaseStep({ onPick }: { onPick: (useCase: UseCase) => void }) {
  const { t } = useTranslation();
  return (
    <Step title={t('setup.usecase.title')} help={t('setup.usecase.help')}>
      <div className={styles.choices}>
        {(Object.keys(USE_CASES) as UseCase[]).map((useCase) => (
          <button
            type="button"
            className={styles.choice}
            key={useCase}
            onClick={() => onPick(useCase)}
          >
            <Icon name={USE_CASES[useCase].icon} />
            <span>
              <b>{t(`setup.usecase.${useCase}`)}</b>
              <small>{t(`setup.usecase.${useCase}Sub`)}</small>
            </span>
            <Icon name="chevron-right" className={styles.choiceGo} />
          </button>
        ))}
      </div>
    </Step>
  );
}
