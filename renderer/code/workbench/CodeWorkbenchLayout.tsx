import { Maximize2, MessageSquare, Minimize2, PanelBottomClose, PanelBottomOpen, PanelRightClose } from 'lucide-react';
import { type ComponentProps, type PointerEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation, useUiText } from '../../text';
import { IconButton, Splitter } from '../../ui';
import type { BottomPanelProps } from '../assets/BottomPanel';
import { useWorkbenchLayout } from '../folder/useWorkbenchLayout';
import type { WorkbenchLayout } from '../folder/workbenchLayout';
import { WORKBENCH_PANEL_LIMITS } from '../model/codeWorkspaceState';

type BottomFrame = Pick<BottomPanelProps, 'headerActions' | 'fill' | 'tab' | 'onTabChange'>;

interface CodeWorkbenchLayoutProps {
  layout: WorkbenchLayout;
  explorer: ReactNode;
  /** Above the editor, while a language server's change waits. */
  languageReview: ReactNode;
  editor: ReactNode;
  bottom(frame: BottomFrame): ReactNode;
  chat(headerActions: ReactNode): ReactNode;
}

/** The columns of the workbench. In a narrow window the sides give way first; at the least sizes the row scrolls. */
export function CodeWorkbenchLayout({
  layout,
  explorer,
  languageReview,
  editor,
  bottom,
  chat,
}: CodeWorkbenchLayoutProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const [maximized, setMaximized] = useState(false);
  const { panels, leftWidth, rightWidth, bottomHeight } = useWorkbenchLayout(layout);
  const { bottomHidden, chatHidden, bottomTab } = panels;
  const isMaximized = maximized && !bottomHidden;
  const setBottomHidden = (hidden: boolean) => {
    setMaximized(false);
    layout.setPanels({ ...panels, bottomHidden: hidden });
  };

  const bottomActions = (
    <>
      <PanelButton
        label={text(isMaximized ? 'Restore panel' : 'Maximize panel')}
        icon={isMaximized ? <Minimize2 aria-hidden /> : <Maximize2 aria-hidden />}
        onClick={() => setMaximized(!isMaximized)}
      />
      <PanelButton
        label={text('Hide bottom panel')}
        icon={<PanelBottomClose aria-hidden />}
        onClick={() => setBottomHidden(true)}
      />
    </>
  );
  /** A narrow window has shrunk the sides: what is dragged there begins with the sizes that are on the screen. */
  const takeShownWidths = ({ currentTarget: row, target }: PointerEvent<HTMLElement>) => {
    if (!(target instanceof Element && target.matches('[aria-orientation="vertical"]'))) return;
    const [left, right] = [row.firstElementChild, row.lastElementChild].map((side) => side?.clientWidth);
    flushSync(() => {
      if (left) layout.resize('left', left);
      if (right) layout.resize('right', right);
    });
  };
  return (
    <div className="code-workbench" onPointerDownCapture={takeShownWidths}>
      <div className="code-workbench__side" style={{ width: leftWidth, minWidth: WORKBENCH_PANEL_LIMITS.left[0] }}>
        {explorer}
      </div>
      <Splitter label={t('code.resizeExplorerAria')} panel="before" {...layout.splitter('left')} />
      <div className="code-workbench__centre">
        {languageReview}
        <div className="code-workbench__editor" hidden={isMaximized}>
          {editor}
        </div>
        {!bottomHidden && !isMaximized && (
          <Splitter between="rows" label={t('code.resizeBottomAria')} panel="after" {...layout.splitter('bottom')} />
        )}
        <div
          className="code-workbench__bottom"
          hidden={bottomHidden}
          style={isMaximized ? { flex: 1 } : { height: bottomHeight, minHeight: WORKBENCH_PANEL_LIMITS.bottom[0] }}
        >
          {bottom({
            headerActions: bottomActions,
            fill: true,
            tab: bottomTab,
            onTabChange: (tab) => layout.setPanels({ ...panels, bottomTab: tab }),
          })}
        </div>
        {bottomHidden && (
          <div className="flex h-7 flex-none items-center justify-end border-t border-line-soft px-2">
            <PanelButton
              size="sm"
              label={text('Show bottom panel')}
              icon={<PanelBottomOpen aria-hidden />}
              onClick={() => setBottomHidden(false)}
            />
          </div>
        )}
      </div>
      {chatHidden ? (
        <div className="flex w-8 flex-none justify-center border-l border-line-soft pt-2">
          <PanelButton
            size="sm"
            label={text('Show chat')}
            icon={<MessageSquare aria-hidden />}
            onClick={() => layout.setPanels({ ...panels, chatHidden: false })}
          />
        </div>
      ) : (
        <Splitter label={t('code.resizeChatAria')} panel="after" {...layout.splitter('right')} />
      )}
      {/* Mounted also while it is hidden: answers that are paid for come in, and what was sent can be sent again. */}
      <div
        className="code-workbench__side"
        hidden={chatHidden}
        style={{ width: rightWidth, minWidth: WORKBENCH_PANEL_LIMITS.right[0] }}
      >
        {chat(
          <PanelButton
            label={text('Hide chat')}
            icon={<PanelRightClose aria-hidden />}
            onClick={() => layout.setPanels({ ...panels, chatHidden: true })}
          />,
        )}
      </div>
    </div>
  );
}

/** Toggles a panel without taking the focus from where people type. */
const PanelButton = (props: ComponentProps<typeof IconButton>) => (
  <IconButton {...props} onMouseDown={(event) => event.preventDefault()} />
);
