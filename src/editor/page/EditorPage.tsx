/*
 * Switches between two views by the status of the pairing: the library once connected, before that
 * a welcome with the code and the button to ask. The button is gone while a request is pending, so
 * nobody asks twice. When the library view reports its end, the pairing takes over again.
 */
import { icon } from '../../core/brand/pictures';
import { LibraryView } from './LibraryView';
import { t } from './translate';
import { type Pairing, usePairing } from './usePairing';

/** The whole page: the way to the television, then its library. */
export function EditorPage() {
  const { pairing, ask, end } = usePairing();
  if (pairing.status === 'connected') return <LibraryView client={pairing.client} onEnd={end} />;
  return (
    <main className="welcome">
      <img alt="Velmora" height={72} src={icon} width={72} />
      <h1>{t('libraryOrder')}</h1>
      <p>{t('browserInstructions')}</p>
      <div className="code" role="status">
        {pairing.status === 'pending' && (
          <>
            <strong aria-hidden>{pairing.code}</strong>
            <span>{t('pending', { code: pairing.code })}</span>
          </>
        )}
      </div>
      {pairing.status !== 'pending' && (
        <button className="primary" onClick={ask} type="button">
          {t('pair')}
        </button>
      )}
      <p className="notice" role="alert">
        {noticeOf(pairing)}
      </p>
    </main>
  );
}

/**
 * Statuses without a notice give an empty text. The paragraph stays in place for it, as screen
 * readers announce a change within an alert region that already exists.
 */
function noticeOf({ status }: Pairing): string {
  switch (status) {
    case 'ended':
      return t('browserEnded');
    case 'unreachable':
      return t('connectFailed');
    case 'refused':
      return t('requestFailed');
    default:
      return '';
  }
}
