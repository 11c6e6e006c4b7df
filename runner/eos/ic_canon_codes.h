#pragma once

#include <QtGlobal>

// The numbers of the Canon EOS dialect, each named once. What every camera understands stands in ptp_container.h.

namespace CanonOperation {
constexpr quint16 GetDeviceInfo = 0x1001;
constexpr quint16 GetObject = 0x1009;
constexpr quint16 GetPartialObject = 0x101B; // handle, offset, length
constexpr quint16 SetProperty = 0x9110;
constexpr quint16 SetRemoteMode = 0x9114; // 1 on, 0 off
constexpr quint16 SetEventMode = 0x9115;  // the same
constexpr quint16 GetEvents = 0x9116;     // tells each event once
constexpr quint16 ConfirmTransfer = 0x9117;
constexpr quint16 AnnounceCapacity = 0x911A; // of the computer
constexpr quint16 LockUserInterface = 0x911B;
constexpr quint16 UnlockUserInterface = 0x911C;
constexpr quint16 PressShutter = 0x9128; // a CanonShutter, and whether the camera may skip its focus
constexpr quint16 ReleaseShutter = 0x9129;
constexpr quint16 SubscribeFocusReports = 0x913D;
constexpr quint16 GetLiveFrame = 0x9153;
constexpr quint16 StartLiveFocus = 0x9154;
constexpr quint16 EndLiveFocus = 0x9160;
} // namespace CanonOperation

namespace CanonShutter {
constexpr quint32 Half = 1;
constexpr quint32 Full = 2;
} // namespace CanonShutter

namespace CanonResponse {
constexpr quint16 NotReady = 0xA102; // no new live frame yet
} // namespace CanonResponse

namespace CanonEvent {
constexpr quint32 ObjectAdded = 0x4002; // every camera's; tells the handle alone
constexpr quint32 FileAdded = 0xC181;
constexpr quint32 FileAddedLarge = 0xC1A7;
constexpr quint32 TransferRequested = 0xC186; // the camera waits until it is confirmed
constexpr quint32 TransferRequestedLarge = 0xC1A9;
constexpr quint32 PropertyChanged = 0xC189;
constexpr quint32 PropertyOptionsChanged = 0xC18A;
constexpr quint32 FocusReport = 0xC1A5;
} // namespace CanonEvent

namespace CanonProperty {
constexpr quint16 Aperture = 0xD101;
constexpr quint16 ShutterSpeed = 0xD102;
constexpr quint16 Iso = 0xD103;
constexpr quint16 ExposureCompensation = 0xD104;
constexpr quint16 ExposureMode = 0xD105;
constexpr quint16 DriveMode = 0xD106;
constexpr quint16 Metering = 0xD107;
constexpr quint16 FocusMode = 0xD108;
constexpr quint16 WhiteBalance = 0xD109;
constexpr quint16 ColourTemperature = 0xD10A;
constexpr quint16 Battery = 0xD111; // a step, see ICCameraPropertyCache
constexpr quint16 ImageQuality = 0xD114;
constexpr quint16 ImageQuality2 = 0xD116; // which of the three a body has depends on its age
constexpr quint16 ImageQuality3 = 0xD163;
constexpr quint16 FreeShots = 0xD11B;
constexpr quint16 Destination = 0xD11C; // of photos: a set of the computer and cards
constexpr quint16 FocusReportLayout = 0xD199;
constexpr quint16 LiveOutput = 0xD1B0; // a set of CanonLiveOutput
constexpr quint16 LiveMode = 0xD1B1;   // 1 on, 0 off
constexpr quint16 LiveFocusMethod = 0xD1BA;
constexpr quint16 LensName = 0xD1D9; // a text
} // namespace CanonProperty

namespace CanonFocusMode {
constexpr quint32 OneShot = 0;
constexpr quint32 Manual = 3;
} // namespace CanonFocusMode

namespace CanonDestination {
constexpr quint32 Computer = 4; // the other bits are cards
constexpr bool hasBoth(quint32 destination) { return (destination & Computer) && (destination & ~Computer); }
} // namespace CanonDestination

namespace CanonLiveOutput {
constexpr quint32 Computer = 2;
} // namespace CanonLiveOutput
