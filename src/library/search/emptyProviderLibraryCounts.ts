import type { ProviderLibraryCounts } from '../catalogue/catalogueReads';

export const EMPTY_PROVIDER_LIBRARY_COUNTS: ProviderLibraryCounts = { channels: 0, movies: 0, series: 0 };
