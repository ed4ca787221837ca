/** The UI kit: every screen is made of these pieces. Their look stands in theme.css and kit.css. */
export { avatarGradient } from './avatarGradient';
export { Badge, type BadgeProps } from './Badge';
export { BaseButton, Button, type ButtonProps, type ButtonSize, type ButtonVariant } from './Button';
export { Card, CardBody, type CardProps } from './Card';
export {
  ConfirmDialog,
  ConfirmDialogBase,
  type ConfirmDialogBaseProps,
  type ConfirmDialogProps,
  SimpleConfirmDialog,
  type SimpleConfirmDialogProps,
} from './ConfirmDialog';
export { ContentState, type ContentStateProps } from './ContentState';
export { CATEGORY_GLYPHS, categoryGradient, type GlyphCategory } from './categoryGlyphs';
export { classNames } from './classNames';
export { DialogLayout, type DialogLayoutProps } from './DialogLayout';
export { EmptyState, type EmptyStateProps } from './EmptyState';
export { FormModal, type FormModalProps } from './FormModal';
export { ImageSlot, type ImageSlotProps } from './ImageSlot';
export { InputField, type InputFieldProps } from './InputField';
export { isSubmitEnter } from './isSubmitEnter';
export { ControlRow, FieldActionRow, FormStack, Panel, SectionHeading, SuccessText } from './layoutPieces';
export { BADGE_TONE_CLASSES, type BadgeTone, CARD_INTERACTIVE, CARD_SURFACE, CONTROL_SURFACE } from './looks';
export { Modal, type ModalProps } from './Modal';
export { PromptTextarea, type PromptTextareaProps } from './PromptTextarea';
export {
  desktopAssetPath,
  type MediaAttempt,
  nextMediaAttempt,
  type PluginMediaKind,
  pluginIconPath,
  pluginMediaPath,
  pluginMediaSource,
  pluginThumbnailPath,
} from './pluginMedia';
export {
  SelectBox,
  type SelectBoxProps,
  type SelectOption,
  type SelectValue,
  StringSelectBox,
  type StringSelectBoxProps,
} from './SelectBox';
export { Spinner, type SpinnerProps } from './Spinner';
export { TextareaField, type TextareaFieldProps } from './TextareaField';
export { TextInput, type TextInputProps } from './TextInput';
export { type FocusTrapOptions, useFocusTrap } from './useFocusTrap';
export { useScrollLock } from './useScrollLock';
