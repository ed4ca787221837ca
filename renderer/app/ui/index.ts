/** The UI kit: every screen is made of these pieces. Their look stands in theme.css and kit.css. */

export { Avatar, type AvatarProps } from './Avatar';
export { AuthFormLayout, type AuthFormLayoutProps, AuthFrame, type AuthFrameProps } from './authLayouts';
export { avatarGradient } from './avatarGradient';
export { Badge, type BadgeProps } from './Badge';
export { BaseButton, Button, type ButtonProps, type ButtonSize, type ButtonVariant } from './Button';
export { Card, CardBody, type CardProps } from './Card';
export { CategoryGlyph, type CategoryGlyphProps } from './CategoryGlyph';
export {
  ConfirmDialog,
  ConfirmDialogBase,
  type ConfirmDialogBaseProps,
  type ConfirmDialogProps,
  SimpleConfirmDialog,
  type SimpleConfirmDialogProps,
} from './ConfirmDialog';
export { ContentState, type ContentStateProps } from './ContentState';
export {
  PluginCardFrame,
  type PluginCardFrameProps,
  ProjectCardContent,
  type ProjectCardContentProps,
} from './cardLayouts';
export { CATEGORY_GLYPHS, categoryGradient, type GlyphCategory } from './categoryGlyphs';
export { classNames } from './classNames';
export { DialogLayout, type DialogLayoutProps } from './DialogLayout';
export { EmptyState, type EmptyStateProps } from './EmptyState';
export { FormModal, type FormModalProps } from './FormModal';
export { HistoryTable, type HistoryTableProps, type HistoryTableRow } from './HistoryTable';
export { DefaultImageElement, Image, ImageComponentContext, type ImageProps } from './Image';
export { ImageSlot, type ImageSlotProps } from './ImageSlot';
export { InfiniteScrollTrigger, type InfiniteScrollTriggerProps } from './InfiniteScrollTrigger';
export { InfoNotice, type InfoNoticeProps } from './InfoNotice';
export { InputField, type InputFieldProps } from './InputField';
export { isSubmitEnter } from './isSubmitEnter';
export { LanguageSelect, type LanguageSelectProps } from './LanguageSelect';
export { ControlRow, FieldActionRow, FormStack, Panel, SectionHeading, SuccessText } from './layoutPieces';
export { BADGE_TONE_CLASSES, type BadgeTone, CARD_INTERACTIVE, CARD_SURFACE, CONTROL_SURFACE } from './looks';
export { Modal, type ModalProps } from './Modal';
export { PluginIcon, type PluginIconProps } from './PluginIcon';
export { PromptTextarea, type PromptTextareaProps } from './PromptTextarea';
export {
  AccountLayout,
  type AccountLayoutProps,
  elementWithClass,
  type Fact,
  FactList,
  FormPanel,
  PageTabsFrame,
} from './pageFrames';
export {
  desktopAssetPath,
  type MediaAttempt,
  nextMediaAttempt,
  type PluginMediaKind,
  pluginIconPath,
  pluginMediaSource,
  pluginThumbnailPath,
} from './pluginMedia';
export {
  type PlanBenefitGroup,
  PlanBenefits,
  type PlanBenefitsProps,
  PricingLayout,
  type PricingLayoutProps,
  ProductCard,
  type ProductCardProps,
} from './pricingLayouts';
export { ScrollStrip, type ScrollStripProps } from './ScrollStrip';
export {
  SelectBox,
  type SelectBoxProps,
  type SelectOption,
  type SelectValue,
  StringSelectBox,
  type StringSelectBoxProps,
} from './SelectBox';
export {
  MessageListSkeleton,
  type MessageListSkeletonProps,
  Skeleton,
  SkeletonCard,
  SkeletonList,
  type SkeletonListKind,
  type SkeletonListProps,
  SkeletonStatus,
  type SkeletonStatusProps,
  WorkspaceSkeleton,
} from './Skeleton';
export { Spinner, type SpinnerProps } from './Spinner';
export { type FilterStatus, StatusPluginFilter, type StatusPluginFilterProps } from './StatusPluginFilter';
export {
  type IllustratedPluginType,
  type ImageVariant,
  pluginMediaPath,
  type ResponsiveImage,
  responsiveImageFor,
  sharedAssetPaths,
  thumbnailManifest,
} from './sharedAssets';
export { TextareaField, type TextareaFieldProps } from './TextareaField';
export { TextInput, type TextInputProps } from './TextInput';
export { ToggleSwitch, type ToggleSwitchProps } from './ToggleSwitch';
export { type FocusTrapOptions, useFocusTrap } from './useFocusTrap';
export { useScrollLock } from './useScrollLock';
