// What the chapter pictures are made of. They are drawn on a sheet of 640 × 400 and take their colours from the theme.
import { Bot, type LucideIcon, UserRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';

/** People have the colours of their avatars; `solid` is the one thing that a picture is about. */
export type Tone = 'grey' | 'ink' | 'accent' | 'solid' | 'blue' | 'teal' | 'amber' | 'rose' | 'success';

interface At {
  x: number;
  y: number;
}

interface Box extends At {
  w: number;
  h: number;
}

const styleOf = (shape: string, tone: Tone) => `vz-picture__${shape} vz-picture__tone--${tone}`;

/** A sheet. Its children are placed from its top left corner. */
export function Card({ x, y, w, h, raised, children }: Box & { raised?: boolean; children?: ReactNode }) {
  return (
    <g transform={`translate(${x} ${y})`}>
      <rect
        className={classNames('vz-picture__card', raised && 'vz-picture__card--raised')}
        width={w}
        height={h}
        rx={12}
      />
      {children}
    </g>
  );
}

/** A tinted area: a selected row, a bubble, a field. */
export function Patch({ x, y, w, h, tone = 'grey' }: Box & { tone?: Tone }) {
  return <rect className={styleOf('patch', tone)} x={x} y={y} width={w} height={h} rx={8} />;
}

/** Lines of text, one for each width. */
export function Lines({ x, y, widths, tone = 'grey' }: At & { widths: number[]; tone?: Tone }) {
  const path = widths.map((width, line) => `M${x + 3} ${y + 3 + 14 * line}h${width - 6}`).join('');
  return <path className={styleOf('lines', tone)} d={path} />;
}

export function Hairline({ d }: { d: string }) {
  return <path className="vz-picture__hairline" d={d} />;
}

/** Real words; `y` is their middle. */
export function Label({
  x,
  y,
  tone = 'ink',
  centred,
  children,
}: At & { tone?: Tone; centred?: boolean; children: string }) {
  return (
    <text className={styleOf('label', tone)} x={x} y={y} textAnchor={centred ? 'middle' : undefined}>
      {children}
    </text>
  );
}

interface IconProps extends At {
  icon: LucideIcon;
  size?: number;
  tone?: Tone;
}

export function Glyph({ x, y, icon: Icon, size = 16, tone = 'grey' }: IconProps) {
  return <Icon className={styleOf('glyph', tone)} x={x} y={y} size={size} />;
}

/** An icon on a rounded square, like an avatar. */
export function Tile({ x, y, icon, size = 28, tone = 'grey' }: IconProps) {
  const margin = size * 0.22;
  return (
    <>
      <rect className={styleOf('tile', tone)} x={x} y={y} width={size} height={size} rx={size * 0.3} />
      <Glyph x={x + margin} y={y + margin} icon={icon} size={size - 2 * margin} tone={tone} />
    </>
  );
}

interface RowProps extends At {
  icon?: LucideIcon;
  tone?: Tone;
  /** The name's width, then those of the lines under it. */
  widths: [number, ...number[]];
}

/** A message or a row of a list: a person unless it has another icon. */
export function Row({ x, y, icon = UserRound, tone, widths: [name, ...lines] }: RowProps) {
  return (
    <>
      <Tile x={x} y={y} icon={icon} tone={tone} />
      <Lines x={x + 38} y={y + 4} widths={[name]} tone="ink" />
      <Lines x={x + 38} y={y + 18} widths={lines} />
    </>
  );
}

export function BotRow(props: Omit<RowProps, 'icon' | 'tone'>) {
  return <Row {...props} icon={Bot} tone="accent" />;
}

/** The head of a card of width `w`: an icon and its title, or a bar in the title's place. */
export function Header({ w, icon, title }: { w: number; icon: LucideIcon; title?: string }) {
  return (
    <>
      <Glyph x={16} y={14} icon={icon} tone={title ? 'accent' : 'grey'} />
      {title ? (
        <Label x={40} y={22}>
          {title}
        </Label>
      ) : (
        <Lines x={40} y={19} widths={[72]} tone="ink" />
      )}
      <Hairline d={`M0 44H${w}`} />
    </>
  );
}

/** A curve that leaves and arrives level, with a dot where it starts. */
export function Wire({ from: [x1, y1], to: [x2, y2] }: Record<'from' | 'to', [number, number]>) {
  const middle = (x1 + x2) / 2;
  return (
    <g className="vz-picture__wire">
      <path d={`M${x1} ${y1}C${middle} ${y1} ${middle} ${y2} ${x2} ${y2}`} />
      <circle cx={x1} cy={y1} r={3} />
    </g>
  );
}

/** The point where things come together, with rings around it. `x` and `y` are its centre. */
export function Hub({ x, y, icon, rings }: At & { icon: LucideIcon; rings: number[] }) {
  return (
    <>
      {rings.map((radius) => (
        <circle key={radius} className="vz-picture__ring" cx={x} cy={y} r={radius} />
      ))}
      <Tile x={x - 26} y={y - 26} size={52} icon={icon} tone="solid" />
    </>
  );
}
