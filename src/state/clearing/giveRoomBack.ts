import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import { shrinkProviderLibraryDatabase } from '../../library/catalogue/providerLibrary';
import { shrinkEpgDatabase } from '../../library/guide/epgDatabase';
import { getProviderSeriesMetadataDatabase } from '../../providers/series/seriesMetadataDatabase';
import { attempt } from './attempt';

/** Deleted rows leave their room in the files: this gives it back to the disk. Never fails. */
export async function giveRoomBack(): Promise<void> {
  await attempt('[ProviderLibrary] Failed to shrink the database', shrinkProviderLibraryDatabase);
  await attempt('[EPG] Failed to shrink the database', shrinkEpgDatabase);
  await attempt('[ProviderSeriesMetadata] Failed to shrink the database', async () =>
    shrinkDatabase(await getProviderSeriesMetadataDatabase()),
  );
}
