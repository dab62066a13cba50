/*
 * Shows the playback settings as choice and switch rows, each reading its value from the settings
 * context and writing through the matching setter. Nothing is kept locally, so a row shows a new
 * value once the context gives it. The last two rows depend on what the current player can do.
 */
import { useTranslation } from 'react-i18next';
import { getPlayerCapabilities } from '../../core/playerBackend/playerBackendSelection';
import { OVERLAY_AUTO_HIDE_SECONDS_OPTIONS } from '../../core/settings/playbackLimits';
import { useSettings } from '../../core/settings/SettingsProvider';
import { ChoiceRow } from './ChoiceRow';
import { SectionHeader } from './SectionHeader';
import { SwitchRow } from './SwitchRow';

/**
 * The number itself is stored and the unit is added for display: choosing "32 MB" calls
 * setBufferSize with 32.
 */
const BUFFER_SIZES_MB = [8, 16, 32, 64, 128];

export function PlaybackSettings() {
  const { t } = useTranslation();
  const settings = useSettings();
  const { overlayAutoHideSeconds, bufferSize, playerType } = settings;
  // Asked for the player in use, so switching the player can add or remove rows. The result may be
  // missing, in which case both dependent rows stay hidden.
  const player = getPlayerCapabilities({ playerType });
  // One formatter for the row's value and the menu, so the current choice reads the same in both
  // places.
  const seconds = (value: number) => t('settings.secondsValue', { value });
  // Keys are the stored values. The menu below lists the same two keys to fix their order and keep
  // their literal types, so a new mode has to be added in both places.
  const upscaling = {
    default: t('settings.videoUpscalingStandard'),
    'high-quality': t('settings.videoUpscalingHighQuality'),
  };
  // Hardware decoding needs two things at once: the vlplayer must be chosen, as the setting
  // belongs to it, and its tuning must support hardwareDecode.
  return (
    <>
      <SectionHeader title={t('settings.category.playback')} />
      <ChoiceRow
        id="overlayAutoHide"
        onSelect={settings.setOverlayAutoHideSeconds}
        options={OVERLAY_AUTO_HIDE_SECONDS_OPTIONS.map((value) => ({ label: seconds(value), value }))}
        selectedValue={overlayAutoHideSeconds}
        subtitle={t('settings.overlayAutoHideSecondsSubtitle', { seconds: overlayAutoHideSeconds })}
        title={t('settings.overlayAutoHideSeconds')}
        value={seconds(overlayAutoHideSeconds)}
      />
      <SwitchRow
        id="technicalInfo"
        isOn={settings.showPlaybackTechnicalInfo}
        onChange={settings.setShowPlaybackTechnicalInfo}
        subtitle={t('settings.showPlaybackTechnicalInfoSubtitle')}
        title={t('settings.showPlaybackTechnicalInfo')}
      />
      <ChoiceRow
        id="bufferSize"
        menuTitle={t('settings.bufferSize')}
        onSelect={settings.setBufferSize}
        options={BUFFER_SIZES_MB.map((value) => ({ label: `${value} MB`, value }))}
        selectedValue={bufferSize}
        subtitle={t('settings.bufferSizeValue', { value: bufferSize })}
        title={t('settings.streamingBufferSize')}
        value={t('settings.change')}
      />
      {player?.supportsVideoUpscaling && (
        <ChoiceRow
          id="videoUpscaling"
          onSelect={settings.setVideoUpscaling}
          options={(['default', 'high-quality'] as const).map((value) => ({
            label: upscaling[value],
            value,
          }))}
          selectedValue={settings.videoUpscaling}
          subtitle={t('settings.videoUpscalingSubtitle')}
          title={t('settings.videoUpscaling')}
          value={upscaling[settings.videoUpscaling]}
        />
      )}
      {playerType === 'vlplayer' && player?.tuning.hardwareDecode && (
        <SwitchRow
          id="hardwareAcceleration"
          isOn={settings.vlplayerHardwareAcceleration}
          onChange={settings.setVlplayerHardwareAcceleration}
          subtitle={t('settings.useHardwareDecodingWhenAvailable')}
          title={t('hardwareAcceleration')}
        />
      )}
    </>
  );
}
