// The UI kit: every screen is made of these pieces. Their look stands in theme.css and kit.css.

export { Avatar } from './Avatar';
export { avatarGradient } from './avatarGradient';
export { Badge, type BadgeProps } from './Badge';
export { BaseButton, Button, type ButtonVariant } from './Button';
export { Card, CardBody } from './Card';
export { CategoryGlyph } from './CategoryGlyph';
export { ConfirmDialog, SimpleConfirmDialog } from './ConfirmDialog';
export { ContentState } from './ContentState';
export { ContextMenu, ContextMenuItem } from './ContextMenu';
export { CATEGORY_GLYPHS, categoryGradient, type GlyphCategory } from './categoryGlyphs';
export { classNames } from './classNames';
export { DialogLayout } from './DialogLayout';
export { EmptyState } from './EmptyState';
export { FailureState } from './FailureState';
export { FieldFrame } from './FieldFrame';
export { FormModal } from './FormModal';
export { failureText } from './failureText';
export { hasNoSpaces } from './hasNoSpaces';
export { hasScrolledBack } from './hasScrolledBack';
export { Image } from './Image';
export { ImageSlot } from './ImageSlot';
export { InfiniteScrollTrigger } from './InfiniteScrollTrigger';
export { InputField } from './InputField';
export { isSubmitEnter } from './isSubmitEnter';
export { keepFocus } from './keepFocus';
export { ControlRow, FormStack, PageHeading, Panel, SectionHeading, SuccessText } from './layoutPieces';
export { BADGE_TONE_CLASSES, type BadgeTone, CARD_SURFACE, CONTROL_SURFACE } from './looks';
export { Modal } from './Modal';
export { mapInOrder } from './mapInOrder';
export { PageTabsFrame } from './PageTabsFrame';
export { PluginIcon } from './PluginIcon';
export { Popover } from './Popover';
export { PromptTextarea } from './PromptTextarea';
export { columnsOf, placeCards } from './placeCards';
export { desktopAssetPath, pluginThumbnailPath } from './pluginMedia';
export { type PopoverPlace, placeAtControl, placeAtPoint, type Surroundings } from './popoverPlacement';
export { RangeInput } from './RangeInput';
export { ScrollStrip } from './ScrollStrip';
export { SelectBox, type SelectOption, StringSelectBox } from './SelectBox';
export {
  MessageListSkeleton,
  Skeleton,
  SkeletonCard,
  SkeletonList,
  SkeletonStatus,
  WorkspaceSkeleton,
} from './Skeleton';
export { Spinner } from './Spinner';
export { scrollSideways } from './scrollSideways';
export { projectCoverPaths, sharedAssetPaths } from './sharedAssets';
export { TextArea } from './TextArea';
export { TextareaField } from './TextareaField';
export { TextInput } from './TextInput';
export { ToggleSwitch } from './ToggleSwitch';
export { UnreadWork } from './UnreadWork';
export { UnsavedChangesDialog } from './UnsavedChangesDialog';
export { scrollerOf, usePartInSight } from './usePartInSight';
export { usesMouse } from './usesMouse';
export { ChoiceBar } from './workspace/ChoiceBar';
export { FilledSlider } from './workspace/FilledSlider';
export { IconButton } from './workspace/IconButton';
export { JoinedAction, JoinedList } from './workspace/JoinedList';
export { lazyWorkspace, preloadWhenIdle, preloadWorkspaces } from './workspace/lazyWorkspace';
export { Rail } from './workspace/Rail';
export { Splitter } from './workspace/Splitter';
export { isTextField, matchesShortcut, type Shortcut, shortcutText } from './workspace/shortcuts';
export { ToolbarSelect } from './workspace/ToolbarSelect';
export { UnderlinedTabs } from './workspace/UnderlinedTabs';
export { useFollowScroll } from './workspace/useFollowScroll';
export { useRovingFocus } from './workspace/useRovingFocus';
export { useShortcuts } from './workspace/useShortcuts';
export { WorkspaceBoundary } from './workspace/WorkspaceBoundary';
