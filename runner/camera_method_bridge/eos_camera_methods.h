#pragma once

#include "runner/camera_method_bridge/camera_method_bridge.h"

class ICPtpLiveView;

// Canon EOS cameras on the cable. Names, arguments and answers on "booth/camera/method":
//
//   iccUsbPresence        present: bool            null
//   iccListDevices                                 [{deviceId "iccptp:UID", uniqueID, name, modelID, manufacturer,
//                                                    vendorId, productId, serialNumber (may be empty), usbPort,
//                                                    isExternal}]
//   iccConnectCamera      deviceId: text           {success, deviceId, deviceName}       or ICC_CONNECT_FAILED
//   iccDisconnectCamera                            {success}                             or ICC_CLOSE_UNCONFIRMED
//   iccLeaveCameraAlone   deviceId                 {success}: it is free and in no list, so that other programs and
//                                                  drivers can have it                   or ICC_CLOSE_UNCONFIRMED
//   iccTakeCameraBack     deviceId                 {success}: it is listed again, if it is there
//   iccStartLiveView                               {success}                             or ICC_LV_START_FAILED
//   iccStopLiveView                                {success}
//   iccCapturePhoto       shotId: text,            {success, rawPath, inMemory: bool (the disk took none: whoever reads
//                                                  the file removes it), width, height, deviceName, elapsedMs,
//                                                  deviceId}
//                         saveToCard: bool (a copy stays on the card, where the camera offers that),
//                         stopLiveView: bool (for the time of the shot); all may be missing
//                                                                                        or ICC_CAPTURE_FAILED
//   iccTakeBackPhoto      shotId                   bool: the shutter has not fired, and will not; the shot ends with
//                                                  SHOT_TAKEN_BACK. Else its photo comes, maybe late
//   iccGetState                                    {connected, quarantined, recovering, liveView, frameCount} and,
//                                                  with a camera, {deviceName, deviceId}
//   iccPreFocus                                    {success}                             or PREFocus_FAILED
//   iccCancelPreFocus                              {success}
//   iccGetAllProperties                            [{code, name, valueKnown, options: [integer], current}], as the
//   iccGetProperty        propCode: integer        one such map, or null                    camera tells them now
//   iccSetProperty        propCode, value: integer bool: the camera confirmed the value
//   iccMirrorJpeg         bytes                    bytes, or null when it is no picture
//
// Missing or mistyped arguments answer INVALID_ARGS. "current" is missing until the camera has told the value. Some
// failures have a code of their own in place of the method's, see EosProblem: CAMERA_SILENT, DEVICE_BUSY,
// LIVE_VIEW_UNSUPPORTED, PHOTO_NOT_SAVED, SHOT_TAKEN_BACK, SESSION_CHANGED.
//
// The stream "booth/camera/icc_lv" carries a byte array for each live frame (one JPEG), and for each event a map with
// "event", "epoch" and:
//
//   iccDeviceListChanged
//   iccConnectionStage       stage "sessionOpening" or "recovering", deviceId
//   iccDeviceConnected       deviceId, deviceName
//   iccDeviceDisconnected
//   iccPreviewFailed         message, code (may be empty)
//   iccPhotoRescued          path, inMemory, deviceId, shotId, takenAt (ms since 1970): a photo whose shot had ended
//                            before, or, without a shotId, that somebody took at the camera
//   iccPropertiesChanged     properties: [the maps of iccGetAllProperties]
void addEosCameraMethods(CameraMethodBridge &bridge, ICPtpLiveView &cameras);
