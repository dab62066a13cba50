import { EmptyTab } from '../screens/home/shell/EmptyTab';
import { type HomeParts, HomePartsContext } from '../screens/home/shell/HomeParts';
import { HomeScreenTV } from '../screens/home/shell/HomeScreenTV';
import { openPlayer } from './openPlayer';

const parts: HomeParts = {
  tabs: {
    channels: (props) => <EmptyTab {...props} icon="live-tv" titleKey="channels" />,
    movies: (props) => <EmptyTab {...props} icon="movie" titleKey="movies" />,
    series: (props) => <EmptyTab {...props} icon="video-library" titleKey="series" />,
    favorites: (props) => <EmptyTab {...props} icon="favorite" titleKey="favorites" />,
    recent: (props) => <EmptyTab {...props} icon="history" titleKey="recent" />,
    search: (props) => <EmptyTab {...props} icon="search" titleKey="search" />,
    settings: (props) => <EmptyTab {...props} icon="settings" titleKey="settings" />,
  },
  isMiniPlayerShown: false,
  openPlayer,
};

/** The home screen with the tabs of the other screens. */
export function HomeRoute() {
  return (
    <HomePartsContext value={parts}>
      <HomeScreenTV />
    </HomePartsContext>
  );
}
