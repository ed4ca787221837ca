import { useTranslation } from '../../text';
import { LoadFailure, type LoadFailureProps } from '../LoadFailure';

/** A query of an account page that failed. */
export function QueryFailure(props: Omit<LoadFailureProps, 'retryLabel'>) {
  const { t } = useTranslation();
  return <LoadFailure {...props} retryLabel={t('common.retryMetadata')} />;
}
