/** The HLS form of an Xtream live channel, which AirPlay can play and the transport stream cannot. */
export function deriveVLPlayerKitAirPlayExternalUrl(url: string | null | undefined): string | undefined {
  const match = /^(https?:\/\/[^/?#]+)\/live\/([^/?#]+\/[^/?#]+\/[^/?#]+)\.ts$/i.exec(url?.trim() ?? '');
  return match ? `${match[1]}/live/${match[2]}.m3u8` : undefined;
}
