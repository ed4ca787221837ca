/*
 * Puts the plugin library into the frame of a page with a translated title, and hands its props on
 * unchanged.
 */
import { useUiText } from '../../text';
import { PageTabsFrame } from '../../ui';
import { PluginLibraryScreen, type PluginLibraryScreenProps } from './PluginLibraryScreen';

export function PluginLibraryPage(props: PluginLibraryScreenProps) {
  const text = useUiText();
  return (
    <PageTabsFrame title={text('플러그인')}>
      <PluginLibraryScreen {...props} />
    </PageTabsFrame>
  );
}
