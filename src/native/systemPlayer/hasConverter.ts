import { deviceFacts } from '../deviceFacts';

/** Whether the host can turn what browsers do not decode into what they do. */
export const hasConverter = () => deviceFacts.viewConstants('VLPlayerKitView')?.mpvAvailable === true;
