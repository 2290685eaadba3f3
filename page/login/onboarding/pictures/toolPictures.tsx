/*
 * Draws four more chapter pictures in the same way, as stateless fragments for a sheet of 640 ×
 * 400. Where a picture repeats a card with its wire, a small list gives the `y` of each and the
 * wire's height is derived from it, so the two move together. The remaining wires have fixed ends
 * that must follow their cards by hand. Cards nested in a group or in another card add up their
 * offsets, whereas a wire beside them still counts from the sheet.
 */
import {
  Bot,
  CalendarDays,
  CircleCheck,
  GitPullRequest,
  Image,
  MessageCircle,
  MessageSquareText,
  Plus,
  Puzzle,
  SendHorizontal,
  Sparkles,
  Square,
  SquareUserRound,
  UserRound,
  UsersRound,
  Webhook,
  Workflow,
} from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import { BotRow, Card, Glyph, Hairline, Header, Hub, Label, Lines, Patch, Row, Tile, Wire } from './shapes';

export function SmartSummaryPicture() {
  const { t } = useI18n();
  // `as const` keeps the tones as literals; widened to `string` they would not fit `Tone`. Each
  // `y` is also the React key, so no two may be equal.
  const chats = [
    { y: 76, icon: UsersRound, tone: 'grey' },
    { y: 166, icon: UserRound, tone: 'blue' },
    { y: 256, icon: MessageSquareText, tone: 'grey' },
  ] as const;
  // Half of a card's height of 68 is 34, so the wires leave at y 110, 200 and 290 and meet at the
  // left edge of the hub's tile, 300 - 26 = 274. The last wire is given from the summary card back
  // to the hub, because `Wire` puts its dot at `from` and the dot belongs on the card's edge. The
  // task lines shrink by 16 a row, to 112, 96 and 80, while the avatars stay in one column at 152.
  return (
    <>
      <Hub x={300} y={200} icon={Sparkles} rings={[44, 72]} />
      {chats.map(({ y, icon, tone }) => (
        <g key={y}>
          <Card x={48} y={y} w={160} h={68}>
            <Row x={14} y={13} icon={icon} tone={tone} widths={[48, 92, 68]} />
          </Card>
          <Wire from={[208, y + 34]} to={[274, 200]} />
        </g>
      ))}
      <Card x={388} y={64} w={204} h={272} raised>
        <Header w={204} icon={Sparkles} title={t('app.onboarding.sections.smartSummary.label')} />
        <Label x={16} y={70}>
          {t('app.onboarding.pictures.decisions')}
        </Label>
        <Lines x={16} y={92} widths={[168, 152, 104]} />
        <Label x={16} y={156}>
          {t('app.onboarding.pictures.nextSteps')}
        </Label>
        {(['amber', 'teal', 'rose'] as const).map((tone, index) => (
          <g key={tone} transform={`translate(16 ${176 + 28 * index})`}>
            <Glyph x={0} y={3} size={14} icon={Square} />
            <Lines x={24} y={7} widths={[112 - 16 * index]} />
            <Tile x={152} y={0} size={20} icon={UserRound} tone={tone} />
          </g>
        ))}
      </Card>
      <Wire from={[388, 200]} to={[326, 200]} />
    </>
  );
}

export function WebhookPicture() {
  const tools = [
    { y: 64, icon: Workflow, tone: 'rose' },
    { y: 136, icon: GitPullRequest, tone: 'teal' },
    { y: 208, icon: MessageCircle, tone: 'blue' },
    { y: 280, icon: CalendarDays, tone: 'amber' },
  ] as const;
  // The four cards have their middles at y 92, 164, 236 and 308, evenly around the hub's 200. The
  // small card inside the highlighted message repeats the icon and tone of the second tool, which
  // shows where the message came from. It lies at 332 + 54 = 386 on the sheet, since the offsets
  // of nested cards add up. The row above it has a single width, so it draws a name and no lines
  // beneath.
  return (
    <>
      <Hub x={228} y={200} icon={Webhook} rings={[44, 72]} />
      {tools.map(({ y, icon, tone }) => (
        <g key={y}>
          <Card x={48} y={y} w={56} h={56}>
            <Tile x={10} y={10} size={36} icon={icon} tone={tone} />
          </Card>
          <Wire from={[104, y + 28]} to={[202, 200]} />
        </g>
      ))}
      <Card x={332} y={48} w={260} h={304} raised>
        <Header w={260} icon={UsersRound} />
        <Row x={16} y={62} tone="blue" widths={[56, 148]} />
        <Patch x={8} y={108} w={244} h={88} tone="accent" />
        <Row x={16} y={118} icon={Webhook} tone="solid" widths={[64]} />
        <Card x={54} y={140} w={186} h={46}>
          <Row x={9} y={9} icon={GitPullRequest} tone="teal" widths={[64, 92]} />
          <Glyph x={158} y={15} icon={CircleCheck} tone="success" />
        </Card>
        <Row x={16} y={210} tone="amber" widths={[44, 120]} />
        <Row x={16} y={256} tone="rose" widths={[60, 164]} />
      </Card>
      <Wire from={[332, 200]} to={[254, 200]} />
    </>
  );
}

export function BrowserExtensionPicture() {
  const { t } = useI18n();
  // The window's three buttons are lines of width 6: `Lines` takes 6 off for the ends, which
  // leaves a stroke of length zero that shows only through its line caps. The page's paragraph is
  // split into three `Lines` because each has one tone; at 208, 236 and 250 they keep the common
  // step of 14. The wire starts beside the accented line, at y 40 + 236 + 3 = 279, and ends level
  // with the bot's avatar, at 100 + 138 + 14 = 252.
  return (
    <>
      <Card x={48} y={40} w={520} h={304}>
        {[16, 30, 44].map((x) => (
          <Lines key={x} x={x} y={19} widths={[6]} tone="ink" />
        ))}
        <Patch x={72} y={10} w={396} h={24} />
        <Lines x={84} y={19} widths={[120]} />
        <Tile x={482} y={9} size={26} icon={Puzzle} tone="solid" />
        <Hairline d="M0 44H520" />
        <Lines x={28} y={72} widths={[148]} tone="ink" />
        <Patch x={28} y={96} w={276} h={92} />
        <Glyph x={152} y={128} size={28} icon={Image} />
        <Lines x={28} y={208} widths={[276, 204]} />
        <Lines x={28} y={236} widths={[196]} tone="accent" />
        <Lines x={28} y={250} widths={[212, 160]} />
      </Card>
      <Card x={388} y={100} w={204} h={264} raised>
        <Header w={204} icon={MessageCircle} title={t('app.common.productName')} />
        <Row x={16} y={60} tone="blue" widths={[52, 112]} />
        <Patch x={54} y={94} w={134} h={26} tone="accent" />
        <Lines x={64} y={104} widths={[104]} tone="accent" />
        <BotRow x={16} y={138} widths={[40, 132, 120, 72]} />
        <Patch x={12} y={216} w={180} h={36} />
        <Lines x={24} y={231} widths={[64]} />
        <Glyph x={166} y={226} icon={SendHorizontal} tone="accent" />
      </Card>
      <Wire from={[284, 279]} to={[388, 252]} />
    </>
  );
}

export function CreateBotPicture() {
  const { t } = useI18n();
  // The selected contact is put together from a tile and a label, since `Row` draws its name as a
  // bar and can't show real words. The wire leaves the middle of its patch, 64 + 54 + 24 = 142,
  // for the middle of the other card's header, 40 + 22 = 62. The hub and the centred label share x
  // 134, the middle of the patch around them: 16 + 236 / 2.
  return (
    <>
      <Card x={48} y={64} w={212} h={272}>
        <Header w={212} icon={SquareUserRound} title={t('app.nav.contacts')} />
        <Patch x={8} y={54} w={196} h={48} tone="accent" />
        <Tile x={16} y={64} icon={Bot} tone="solid" />
        <Label x={54} y={78} tone="accent">
          BotFather
        </Label>
        <Row x={16} y={122} tone="blue" widths={[64, 104]} />
        <Row x={16} y={172} tone="amber" widths={[48, 120]} />
        <Row x={16} y={222} tone="teal" widths={[72, 88]} />
      </Card>
      <Card x={324} y={40} w={268} h={320} raised>
        <Header w={268} icon={Bot} title="BotFather" />
        <BotRow x={16} y={62} widths={[56, 176, 120]} />
        <Row x={16} y={124} tone="rose" widths={[44, 96]} />
        <Patch x={16} y={172} w={236} h={132} tone="accent" />
        <Hub x={134} y={224} icon={Bot} rings={[42]} />
        <Glyph x={186} y={190} icon={Sparkles} tone="accent" />
        <Glyph x={70} y={238} size={12} icon={Plus} tone="accent" />
        <Label x={134} y={283} tone="accent" centred>
          {t('app.onboarding.pictures.yourBot')}
        </Label>
      </Card>
      <Wire from={[260, 142]} to={[324, 62]} />
    </>
  );
}
